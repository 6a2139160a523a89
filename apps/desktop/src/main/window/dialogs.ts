import type { AppWindow } from '@qd/shell/window.ts';
import { joinUndos } from '@qd/core/undos.ts';

export interface DialogsOptions {
  mainWindow: () => AppWindow | null;
  /** Brings the main window up, or opens it. */
  showWindow: () => void;
  waitMs?: number;
}

/** What opens a native dialog. Null: there is no window or no user any more to answer it. */
export type DialogParent = () => Promise<Pick<
  AppWindow,
  'ask' | 'pickFolder' | 'destroyed'
> | null>;

export interface Dialogs {
  parent: DialogParent;
  /** The user has gone: no dialog stays for the next one, and no answer counts any more. */
  dropAll: () => void;
}

/** Dialogs belong to the main window, which may be hidden or still opening when one is needed. */
export function createDialogs(options: DialogsOptions): Dialogs {
  const { mainWindow, showWindow, waitMs = 5000 } = options;
  let present = new AbortController();

  return {
    async parent() {
      const { signal } = present;
      showWindow();
      const window = mainWindow();
      if (!window || window.destroyed) return null;

      if (!window.state.visible) await visibleSoon(window, waitMs);
      if (window.destroyed || signal.aborted) return null;
      if (!window.state.visible) window.show();
      window.focus();
      return {
        get destroyed() {
          return window.destroyed;
        },
        ask: (question) => window.ask({ ...question, signal }),
        async pickFolder(folderOptions) {
          const folder = await window.pickFolder(folderOptions);
          return signal.aborted ? null : folder;
        },
      };
    },
    dropAll() {
      present.abort();
      present = new AbortController();
    },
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
