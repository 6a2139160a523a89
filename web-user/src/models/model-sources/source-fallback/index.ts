// What happens when a source of models fails or is used up.

export {
  ByokFallbackSwitch,
  ManagedFallback,
  type KeyFallbackProps,
} from './KeyFallbackSwitch.tsx';
export { SourceFallbackRow } from './SourceFallbackRow.tsx';
