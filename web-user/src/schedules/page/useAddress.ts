import { useEffect, useRef } from 'react';
import { useLocation, useNavigate } from 'react-router';
import { plusResumeAction, plusResumeIntent } from '#account/plus/activation/index.ts';
import { useLatest } from '#kit/ui/index.ts';
import type { ScheduleFormDraft } from '../form/index.ts';

export interface AddressOptions {
  /** A link leads to this task. */
  onSelect: (taskId: string) => void;
  /** Somebody wants to make a task, perhaps one that waited for the plan. */
  onCreate: (draft: ScheduleFormDraft | undefined) => void;
  /** A new task can be made by now. */
  canCreate: boolean;
}

/** Does what the page was opened for, once: the same link may lead here again. */
export function useAddress({ onSelect, onCreate, canCreate }: AddressOptions): void {
  const { pathname, search, state, key } = useLocation();
  const navigate = useNavigate();
  const latest = useLatest({ onSelect, onCreate });

  useEffect(() => {
    const query = new URLSearchParams(search);
    const taskId = query.get('task');
    if (!taskId) return;
    latest.current.onSelect(taskId);
    query.delete('task');
    void navigate({ pathname, search: query.toString() }, { replace: true, state });
  }, [pathname, search, state, navigate, latest]);

  // The address is replaced a moment later, and the projects may load again in between.
  const handledKey = useRef<string>(undefined);
  useEffect(() => {
    const isTaskWanted = new URLSearchParams(search).has('task');
    if (!canCreate || isTaskWanted || handledKey.current === key) return;
    if (plusResumeAction(state) !== 'schedule') return;
    handledKey.current = key;
    const intent = plusResumeIntent(state, 'schedule.create');
    void navigate({ pathname, search }, { replace: true, state: null });
    latest.current.onCreate(intent?.draft as ScheduleFormDraft | undefined);
  }, [canCreate, key, pathname, search, state, navigate, latest]);
}
