import { useEffect, useMemo } from 'react';
import { useLocation } from 'react-router';
import { useStore } from '#app/useStore.ts';
import { useLatest } from '#kit/ui/index.ts';
import type { NewTaskFlowHost } from './flowHost.ts';
import { createNewTaskFlow, type NewTaskFlow, type NewTaskFlowState } from './newTaskFlow.ts';
import type { NewTaskForm } from './newTaskForm.ts';

/**
 * The road from the page's first message to its session. It goes on when the page is left, or another
 * visit of it begins another task.
 */
export function useNewTaskFlow(
  host: NewTaskFlowHost,
  form: NewTaskForm,
): { flow: NewTaskFlow; state: NewTaskFlowState } {
  const latest = useLatest({ host, form });
  const { visit } = form;
  // oxlint-disable-next-line react/exhaustive-deps -- one for each visit
  const flow = useMemo(() => createNewTaskFlow(() => latest.current), [latest, visit]);
  useComeBack(flow.comeBack);
  return { flow, state: useStore(flow) };
}

/** Calls back when the user turns to this page again while it is still there: the next one isn't drawn yet. */
function useComeBack(onBack: () => void): void {
  const location = useLocation();
  useEffect(() => onBack(), [onBack, location]);
  // Back in the history waits the very address that the page has had all the time.
  useEffect(() => {
    window.addEventListener('popstate', onBack);
    return () => window.removeEventListener('popstate', onBack);
  }, [onBack]);
}
