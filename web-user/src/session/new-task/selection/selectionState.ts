import type { NewSessionSelection, SelectionContext } from './context.ts';
import type { NewSessionPrefs } from './newSessionPrefs.ts';
import { reconcileSelection, resolveStartSelection } from './selection.ts';

/** What the page has selected, and how it came to that. */
export interface SelectionState {
  readonly sel: NewSessionSelection;
  /** Names the visit that the selection belongs to. */
  readonly resetKey: string;
  /** The start selection was made, or the user was faster. */
  readonly isApplied: boolean;
  /** The user chose the host by hand. */
  readonly hostPicked: boolean;
}

export interface SelectionInputs {
  ctx: SelectionContext;
  /** Null until they are read. */
  prefs: NewSessionPrefs | null;
  /** The project that the page's address names; null when it asks for none. */
  entry?: string | null;
  /** A new one begins a new visit, with a start selection of its own. */
  resetKey: string;
  /** The page isn't ready for the start selection yet. */
  hold: boolean;
}

export function initialSelection({
  entry,
  resetKey,
}: Pick<SelectionInputs, 'entry' | 'resetKey'>): SelectionState {
  const sel = { host: 'cloud', projectId: entry ?? null };
  return { sel, resetKey, isApplied: false, hostPicked: false };
}

/**
 * The state for what is known now; the same one when nothing follows from it.
 *
 *   new visit → start selection, as soon as all is known → corrections
 */
export function followInputs(state: SelectionState, inputs: SelectionInputs): SelectionState {
  const { ctx, prefs, entry, resetKey, hold } = inputs;
  if (state.resetKey !== resetKey) {
    const isOther = entry !== undefined && entry !== state.sel.projectId;
    const sel: NewSessionSelection = isOther ? { host: 'cloud', projectId: entry } : state.sel;
    return followInputs({ ...state, sel, resetKey, isApplied: false }, inputs);
  }
  if (hold || !ctx.machines || !ctx.projects) return withLastProject(state, inputs);

  if (!state.isApplied) {
    if (!prefs) return state;
    const sel = resolveStartSelection({ context: ctx, prefs, entry });
    return { ...state, sel, isApplied: true, hostPicked: false };
  }
  const isEntry = Boolean(entry) && state.sel.projectId === entry;
  const sel = reconcileSelection(ctx, state.sel, { entry: isEntry });
  return sel === state.sel ? state : { ...state, sel };
}

/** Shows the last project until it is known whether the next task can begin there. */
function withLastProject(state: SelectionState, { prefs, entry }: SelectionInputs): SelectionState {
  const projectId = entry === undefined ? prefs?.projectId : entry;
  if (state.isApplied || projectId === undefined || projectId === state.sel.projectId) return state;
  return { ...state, sel: { ...state.sel, projectId } };
}
