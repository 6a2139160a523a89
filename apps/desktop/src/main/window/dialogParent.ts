import type { AppWindow } from '@qd/shell/window.ts';
import { joinUndos } from '@qd/core/undos.ts';

export interface DialogParentOptions {
  mainWindow: () => AppWindow | null;
  /** Brings the main window up, or opens it. */
  showWindow: () => void;
  waitMs?: number;
}

/** Gives the window for a native dialog. Null: there is none, so the dialog can't be answered. */
export type DialogParent = () => Promise<AppWindow | null>;

/** Dialogs belong to the main window, which may be hidden or still opening when one is needed. */
export function createDialogParent(options: DialogParentOptions): DialogParent {
  const { mainWindow, showWindow, waitMs = 5000 } = options;

  return async () => {
    showWindow();
    const window = mainWindow();
    if (!window || window.destroyed) return null;

    if (!window.state.visible) await visibleSoon(window, waitMs);
    if (window.destroyed) return null;
    if (!window.state.visible) window.show();
    window.focus();
    return window;
  };
}

async function visibleSoon(window: AppWindow, waitMs: number): Promise<void> {
  const { promise, resolve } = Promise.withResolvers<void>();
  const timer = setTimeout(resolve, waitMs);
  const remove = joinUndos(
    (['show', 'ready-to-show', 'closed'] as const).map((event) => window.on(event, resolve)),
  );
  await promise;
  clearTimeout(timer);
  remove();
}
