// The cloud server: its page, and its desktop wherever it is shown.

export { computerFeature } from './computerFeature.tsx';
