// What a session's page says when a model source has run out.

export { AutoFallbackNotice } from './AutoFallbackNotice.tsx';
export { PausedSourceNotice } from './PausedSourceNotice.tsx';
