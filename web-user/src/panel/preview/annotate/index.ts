// Notes on the elements of previewed pages.

export { AnnotateButton } from './AnnotateButton.tsx';
export { AnnotationLayer } from './AnnotationLayer.tsx';
export { useAnnotationMode } from './useAnnotationMode.ts';
