import { sameElements } from '@qd/core/deepEqual.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import type { SubagentsStoreState } from '@qd/core/stores/subagents.ts';
import type { Language } from '@qd/core/text.ts';
import { useMemo } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useStore } from '#app/useStore.ts';
import { useLang } from '#kit/text/useT.ts';
import { decorateSubagentView, type DecoratedSubagentView } from './decorateSubagentView.ts';

const NO_VIEWS: readonly DecoratedSubagentView[] = [];

/** These subagents of a session, without those that it doesn't know. The list changes with them alone. */
export function useSubagentViews(
  sessionId: string,
  ids: readonly string[],
): readonly DecoratedSubagentView[] {
  const { stores } = useAppServices();
  const language = useLang();
  const select = useMemo(() => viewSelector(sessionId, ids, language), [sessionId, ids, language]);
  return useStore(stores.subagents, select);
}

function viewSelector(sessionId: string, ids: readonly string[], language: Language) {
  let views = NO_VIEWS;
  return ({ bySession }: SubagentsStoreState): readonly DecoratedSubagentView[] => {
    const { byId = {} } = lookUp(bySession, sessionId) ?? {};
    const found = ids.flatMap((id) => {
      const view = lookUp(byId, id);
      return view ? decorateSubagentView(view, language) : [];
    });
    if (!sameElements(found, views)) views = found;
    return views;
  };
}
