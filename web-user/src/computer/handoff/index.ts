// Chats that move between the cloud server and this computer.

export { pushProgressText, usePushProgress } from './pushProgress.ts';
export { registerHandoffs } from './registerHandoffs.ts';
export { useHandoff } from './useHandoff.ts';
