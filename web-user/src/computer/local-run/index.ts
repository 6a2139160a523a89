// What tasks on this computer add to the interface.

export { localRunFeature } from './localRunFeature.ts';
