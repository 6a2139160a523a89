// Notes on the elements of previewed pages.

export { AnnotateButton } from './AnnotateButton.tsx';
export { AnnotationLayer } from './AnnotationLayer.tsx';
export { useAnnotationMode, type AnnotationMode } from './useAnnotationMode.ts';
