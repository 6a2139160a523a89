import { createListeners } from '@qd/core/listeners.ts';
import { useSyncExternalStore } from 'react';
import { pageLocalStorage } from '#app/platform/storage/localStorage.ts';
import { loadPreviewTabs, savePreviewTabs, type PreviewStorage } from './previewStorage.ts';
import {
  applyTabNavigation,
  closeOtherPreviewTabs,
  closePreviewTab,
  navigateActiveTab,
  newBlankPreviewTab,
  openInNewPreviewTab,
  openPreviewAddress,
  reloadActiveTab,
  rememberPreviewSite,
  selectPreviewTab,
  stepTabHistory,
  type PreviewTabs,
} from './previewTabModel.ts';

/** Where the preview of one session stands. */
export interface PreviewSessionState {
  readonly pv: PreviewTabs;
  /** From then on it never opens by itself. */
  readonly closedByUser: boolean;
  /** What has opened by itself. Nothing is drawn from it, so it changes in place. */
  readonly auto: ReadonlySet<string>;
  /** The tab whose address field is to take the keyboard. */
  readonly focusAddr?: number;
}

/** The previews of all sessions. Whatever opens, shows or lists a preview goes through it. */
export function createPreviewStore(storage?: PreviewStorage) {
  const states = new Map<string, PreviewSessionState & { auto: Set<string> }>();
  const changes = createListeners<void>();

  function stateOf(sessionId: string) {
    let state = states.get(sessionId);
    if (!state) {
      state = { pv: loadPreviewTabs(storage, sessionId), closedByUser: false, auto: new Set() };
      states.set(sessionId, state);
    }
    return state;
  }

  function write(sessionId: string, change: Partial<Omit<PreviewSessionState, 'auto'>>): void {
    const state = stateOf(sessionId);
    const next = { ...state, ...change };
    states.set(sessionId, next);
    if (next.pv.list !== state.pv.list || next.pv.cur !== state.pv.cur) {
      savePreviewTabs(storage, sessionId, next.pv);
    }
    changes.emit();
  }

  /** Returns the new tabs. The same tabs wake nobody. */
  function change(sessionId: string, update: (pv: PreviewTabs) => PreviewTabs): PreviewTabs {
    const { pv } = stateOf(sessionId);
    const next = update(pv);
    if (next !== pv) write(sessionId, { pv: next });
    return next;
  }

  return {
    get: (sessionId: string): PreviewSessionState => stateOf(sessionId),

    /** Shows an address, in the tab that has it already if there is one. */
    open(sessionId: string, url: string, title?: string): void {
      change(sessionId, (pv) => openPreviewAddress(rememberPreviewSite(pv, url, title), url));
    },
    openNew(sessionId: string, url: string): void {
      change(sessionId, (pv) => openInNewPreviewTab(rememberPreviewSite(pv, url), url));
    },
    /** Leads the active tab to an address, from the address bar. */
    go(sessionId: string, url: string): void {
      change(sessionId, (pv) => navigateActiveTab(rememberPreviewSite(pv, url), url));
    },
    /** Lists a site without showing it. The preview begins with it when it has nothing else. */
    note(sessionId: string, url: string, title?: string): void {
      change(sessionId, (pv) => {
        const noted = rememberPreviewSite(pv, url, title);
        return pv.cur === null ? navigateActiveTab(noted, url) : noted;
      });
    },

    newTab(sessionId: string): void {
      const pv = newBlankPreviewTab(stateOf(sessionId).pv);
      write(sessionId, { pv, focusAddr: pv.active });
    },
    /** The address field has taken the keyboard. */
    focusedAddr(sessionId: string): void {
      if (stateOf(sessionId).focusAddr !== undefined) write(sessionId, { focusAddr: undefined });
    },
    selectTab(sessionId: string, tabId: number): void {
      change(sessionId, (pv) => selectPreviewTab(pv, tabId));
    },
    /** Returns how many tabs are left. */
    closeTab: (sessionId: string, tabId: number): number =>
      change(sessionId, (pv) => closePreviewTab(pv, tabId)).tabs.length,
    closeOthers(sessionId: string, tabId: number): void {
      change(sessionId, (pv) => closeOtherPreviewTabs(pv, tabId));
    },

    /** Back (-1) or forward (+1). */
    step(sessionId: string, delta: number): void {
      change(sessionId, (pv) => stepTabHistory(pv, delta) ?? pv);
    },
    reload(sessionId: string): void {
      change(sessionId, reloadActiveTab);
    },
    /**
     * What a frame reports of its page. The first address after each rise of `load` comes without
     * `push`: the load has settled there after redirects, and going back must get past them.
     */
    navigated(sessionId: string, tabId: number, url: string, title?: string, push = true): void {
      change(sessionId, (pv) => applyTabNavigation(pv, tabId, url, title, push));
    },

    setErr(sessionId: string, err: boolean): void {
      change(sessionId, (pv) => (pv.err === err ? pv : { ...pv, err }));
    },
    setClosed(sessionId: string, closedByUser: boolean): void {
      if (stateOf(sessionId).closedByUser !== closedByUser) write(sessionId, { closedByUser });
    },
    markAuto(sessionId: string, key: string): void {
      stateOf(sessionId).auto.add(key);
    },

    /** Returns the removal of the listener, which hears of every session. */
    subscribe: changes.add,
    /** Forgets all sessions. What is stored stays. */
    reset: () => states.clear(),
  };
}

export const previewStore = createPreviewStore(pageLocalStorage());

export function usePreviewState(sessionId: string): PreviewSessionState {
  return useSyncExternalStore(previewStore.subscribe, () => previewStore.get(sessionId));
}
