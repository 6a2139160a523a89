// What a session's page says of the session around its transcript.

export { ComposerStatusStrip, useControlledHere } from './ComposerStatusStrip.tsx';
export { DeviceRemovedBanner } from './DeviceRemovedBanner.tsx';
export { lastContextTokens } from './contextTokens.ts';
export { SessionStatusBanners } from './SessionStatusBanners.tsx';
export { StateNote } from './StateNote.tsx';
export { useJumpToSeq } from './useJumpToSeq.ts';
export { useStatusNotices } from './useStatusNotices.ts';
