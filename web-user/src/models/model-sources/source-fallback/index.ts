// What happens when a source of models fails or is used up.

export { ByokFallbackSwitch, ManagedFallback } from './KeyFallbackSwitch.tsx';
export { SourceFallbackRow } from './SourceFallbackRow.tsx';
