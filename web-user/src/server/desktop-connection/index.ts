// The live desktop of the cloud server: one connection for each view that shows it.

export { DesktopServerProvider, useDesktopServer, type DesktopServer } from './desktopServer.ts';
export type { Desk } from './desk.ts';
export { isRuntimeOutdated, upstreamRetrySeconds } from './deskFailures.ts';
export { DeskFrameGate, RELEASE_MARK } from './DeskFrames.tsx';
export { keepGrantsOverReload } from './deskMemory.ts';
export { useDesktop } from './useDesktop.ts';
