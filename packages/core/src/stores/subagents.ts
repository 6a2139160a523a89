import type { SubagentsState } from '../domain/subagents/subagents.ts';
import { createStore, withEntry, withoutEntry, type Store } from './store.ts';

export interface SubagentsStoreState {
  readonly bySession: Readonly<Record<string, SubagentsState>>;
}

export function createSubagentsStore(): Store<SubagentsStoreState> {
  return createStore<SubagentsStoreState>({ bySession: {} });
}

export function setSessionSubagents(
  store: Store<SubagentsStoreState>,
  sessionId: string,
  subagents: SubagentsState,
): void {
  store.setState(({ bySession }) => ({ bySession: withEntry(bySession, sessionId, subagents) }));
}

export function removeSessionSubagents(store: Store<SubagentsStoreState>, sessionId: string): void {
  store.setState(({ bySession }) => ({ bySession: withoutEntry(bySession, sessionId) }));
}
