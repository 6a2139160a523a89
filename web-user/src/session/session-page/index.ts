export * from './sessionFeature.tsx';
