/*
 * Reads subagents from the shared store and hands them to components in the language of the
 * interface. The hooks rest on `viewSelector`, which finds and decorates a session's views; they
 * use its list whole, cut it down to labels or search it for a file. The selectors remember their
 * last result and return it again when nothing relevant differs. They are therefore kept in
 * `useMemo`: one built on every render would have no memory.
 */
import { deepEqual, sameElements } from '@qd/core/deepEqual.ts';
import { EMPTY_SUBAGENTS, findSubagent } from '@qd/core/domain/subagents/subagents.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import type { SubagentsStoreState } from '@qd/core/stores/subagents.ts';
import type { Language } from '@qd/core/text.ts';
import { useMemo } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useStore } from '#app/useStore.ts';
import { useLang } from '#kit/text/useT.ts';
import { decorateSubagentView, type DecoratedSubagentView } from './decorateSubagentView.ts';
import { subagentForFile } from './subagentFiles.ts';

const NO_VIEWS: readonly DecoratedSubagentView[] = [];

/**
 * Subagents of a session: all of them, or those with these ids that it knows. The list changes with
 * them alone.
 */
export function useSubagentViews(
  sessionId: string,
  ids?: readonly string[],
): readonly DecoratedSubagentView[] {
  const { stores } = useAppServices();
  const language = useLang();
  // Callers should keep the same `ids` array between renders. A new one with equal contents still
  // builds a new selector, which starts with an empty memory.
  const select = useMemo(() => viewSelector(sessionId, ids, language), [sessionId, ids, language]);
  return useStore(stores.subagents, select);
}

/**
 * Wraps the id in a memoized array for that reason. An unknown id gives an empty list, and so
 * undefined.
 */
export function useSubagentView(sessionId: string, id: string): DecoratedSubagentView | undefined {
  return useSubagentViews(
    sessionId,
    useMemo(() => [id], [id]),
  )[0];
}

/** By what a subagent is found and opened. */
export type SubagentLabel = Pick<DecoratedSubagentView, 'id' | 'name' | 'task'>;

/** All subagents of a session. The list stays the same while they work. */
export function useSubagentLabels(sessionId: string): readonly SubagentLabel[] {
  const { stores } = useAppServices();
  const language = useLang();
  const select = useMemo(() => {
    const selectViews = viewSelector(sessionId, undefined, language);
    let labels: readonly SubagentLabel[] = [];
    return (state: SubagentsStoreState) => {
      const found = selectViews(state).map(({ id, name, task }) => ({ id, name, task }));
      // The mapping makes new objects each time, so they are compared by content. When only a
      // status changes, the labels are equal and the old list is returned.
      if (!deepEqual(found, labels)) labels = found;
      return labels;
    };
  }, [sessionId, language]);
  return useStore(stores.subagents, select);
}

/** The subagent that changed a file last, if any did. */
export function useFileAuthor(sessionId: string, path: string): DecoratedSubagentView | undefined {
  const { stores } = useAppServices();
  const language = useLang();
  const select = useMemo(() => {
    const selectViews = viewSelector(sessionId, undefined, language);
    return (state: SubagentsStoreState) => subagentForFile(selectViews(state), path);
  }, [sessionId, path, language]);
  return useStore(stores.subagents, select);
}

function viewSelector(
  sessionId: string,
  ids: readonly string[] | undefined,
  language: Language,
): (state: SubagentsStoreState) => readonly DecoratedSubagentView[] {
  let views = NO_VIEWS;
  return (state) => {
    // A session that the store doesn't know counts as one without subagents.
    const known = lookUp(state.bySession, sessionId) ?? EMPTY_SUBAGENTS;
    // With ids, the result follows their order, and unknown ones drop out through the empty array.
    // Without, the store's order stays, which the search for a file's last author relies on.
    const found = (ids ? ids.flatMap((id) => findSubagent(known, id) ?? []) : known.views).map(
      (view) => decorateSubagentView(view, language),
    );
    // `map` always makes a new array; handing out the old one when the elements match keeps the
    // components from drawing again.
    if (!sameElements(found, views)) views = found;
    return views;
  };
}
