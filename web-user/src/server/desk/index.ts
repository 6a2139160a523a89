// The live desktop of the cloud server: one connection for each view that shows it.

export { ComputerDeskProvider, useComputerDesk, type ComputerDesk } from './computerDesk.ts';
export type { Desk } from './desk.ts';
export { isRuntimeOutdated, upstreamRetrySeconds } from './deskFailures.ts';
export { DeskFrameGate } from './DeskFrames.tsx';
export { keepGrantsOverReload } from './deskMemory.ts';
export { useDesktop } from './useDesktop.ts';
