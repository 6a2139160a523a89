export * from './homeFeature.tsx';
