import type { DesktopBridge } from '@qd/core/ipc/calls.ts';

declare global {
  interface Window {
    /** Placed by the host before any script of the page runs. */
    readonly qdDesktop?: DesktopBridge;
  }
}

export function desktopBridge(): DesktopBridge {
  if (!window.qdDesktop) throw new Error('This page runs in the desktop app only.');
  return window.qdDesktop;
}
