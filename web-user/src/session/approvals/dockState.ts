import { lookUp } from '@qd/core/lookUp.ts';
import { createStore, withEntry, withoutEntry } from '@qd/core/stores/store.ts';
import { focusFirstButton } from '#app/requests/index.ts';
import { PAGE_MARKS } from '#app/shortcuts/index.ts';

type BySession<Value> = Readonly<Record<string, Value>>;

interface ApprovalUiState {
  /** How many docks show the session's requests. Never 0. */
  readonly hosted: BySession<number>;
  /** How many places say that the dock takes questions and permissions too. Never 0. */
  readonly asks: BySession<number>;
  /** Docks that are folded to one line. */
  readonly minimized: BySession<true>;
  /** The request that the dock should bring to the front next. */
  readonly pick: BySession<string>;
}

/** What the docks above the composers show, for them and for the timeline that points to them. */
export const approvalUiStore = createStore<ApprovalUiState>({
  hosted: {},
  asks: {},
  minimized: {},
  pick: {},
});

/** Returns the end, as does the next one. */
export const hostDock = (sessionId: string) => count('hosted', sessionId);
export const markAsks = (sessionId: string) => count('asks', sessionId);

export function isDockHosted(sessionId: string) {
  return ({ hosted }: ApprovalUiState): boolean => Object.hasOwn(hosted, sessionId);
}

export function isDockHostingAsks(sessionId: string) {
  return (state: ApprovalUiState): boolean =>
    isDockHosted(sessionId)(state) && Object.hasOwn(state.asks, sessionId);
}

export function isDockMinimized(sessionId: string) {
  return ({ minimized }: ApprovalUiState): boolean => Object.hasOwn(minimized, sessionId);
}

export function selectDockPick(sessionId: string) {
  return ({ pick }: ApprovalUiState): string | undefined => lookUp(pick, sessionId);
}

export function setDockMinimized(sessionId: string, isMinimized: boolean): void {
  approvalUiStore.setState(({ minimized }) => ({
    minimized: isMinimized
      ? withEntry(minimized, sessionId, true)
      : withoutEntry(minimized, sessionId),
  }));
}

export function clearDockPick(sessionId: string): void {
  approvalUiStore.setState(({ pick }) => ({ pick: withoutEntry(pick, sessionId) }));
}

/** Leads the user from the timeline to the request. */
export function respondInDock(sessionId: string, approvalId?: string): void {
  setDockMinimized(sessionId, false);
  if (approvalId) {
    approvalUiStore.setState(({ pick }) => ({ pick: withEntry(pick, sessionId, approvalId) }));
  }
  requestAnimationFrame(() => {
    const docks = document.querySelectorAll(`[${PAGE_MARKS.requestDock}]`);
    const dock = [...docks].find(
      (element) => element.getAttribute(PAGE_MARKS.requestDock) === sessionId,
    );
    focusFirstButton(dock);
  });
}

function count(field: 'hosted' | 'asks', sessionId: string): () => void {
  const add = (change: 1 | -1) =>
    approvalUiStore.setState(({ [field]: counts }) => {
      const number = (lookUp(counts, sessionId) ?? 0) + change;
      return {
        [field]:
          number > 0 ? withEntry(counts, sessionId, number) : withoutEntry(counts, sessionId),
      };
    });
  add(1);
  return () => add(-1);
}
