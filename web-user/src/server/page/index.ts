// The cloud server: its page, and its desktop wherever it is shown.

export { serverFeature } from './serverFeature.tsx';
