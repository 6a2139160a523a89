import type { ScheduleTask } from '@qd/contracts/schedule.ts';
import type { ApiClient } from '@qd/core/api/client.ts';
import type { ScheduleDraft } from '@qd/core/domain/fold/timelineItem.ts';
import { useCallback, useEffect, useRef, useState } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { createPageMemory, useRemembered } from '#app/pageMemory.ts';
import { schedulePages } from '../schedulePages.ts';

/** What has become of a draft: a task, which may still wait for its word, or nothing. */
export type DraftFate = ScheduleTask | 'gone';

/** By the task's id. A card that is scrolled back into view asks nothing that has been answered. */
const fates = createPageMemory<DraftFate>();

export interface DraftTaskOptions {
  draft: ScheduleDraft;
  /** Rises when the task has changed. */
  revision: number;
  /** The chat tells that the task is gone, and there is nothing to load. */
  isDeleted: boolean;
}

export interface DraftTask {
  /** Absent until it is known. */
  fate: DraftFate | undefined;
  running: 'confirm' | 'discard' | undefined;
  /** Why the last action failed. */
  error: unknown;
  confirm: () => void;
  discard: () => void;
  /** The user has changed the task. */
  take: (task: ScheduleTask) => void;
}

/** Follows the task of a draft, and makes or drops it. */
export function useDraftTask({ draft, revision, isDeleted }: DraftTaskOptions): DraftTask {
  const { call } = useAppServices().api;
  const { task_id, project_id } = draft;
  const fate = useRemembered(fates, task_id);
  const [running, setRunning] = useState<DraftTask['running']>();
  const [error, setError] = useState<unknown>();

  // What a load has seen is older than what an action did while it was on its way.
  const generation = useRef(0);
  const settle = useCallback(
    (next: DraftFate) => {
      generation.current += 1;
      fates.set(task_id, next);
    },
    [task_id],
  );

  const load = useCallback(async () => {
    generation.current += 1;
    const own = generation.current;
    try {
      const found = await findTask(call, project_id, task_id);
      if (own === generation.current) settle(found ?? 'gone');
    } catch {
      // The card goes on with what it knows.
    }
  }, [call, project_id, task_id, settle]);

  useEffect(() => {
    if (!isDeleted) void load();
    return () => {
      generation.current += 1;
    };
  }, [load, revision, isDeleted]);

  async function perform(action: 'confirm' | 'discard', request: () => Promise<DraftFate>) {
    setRunning(action);
    setError(undefined);
    try {
      settle(await request());
    } catch (failure) {
      setError(failure);
      // Somebody may have answered elsewhere.
      void load();
    } finally {
      setRunning(undefined);
    }
  }

  return {
    fate,
    running,
    error,
    take: settle,
    confirm: () => void perform('confirm', () => call('schedule.ConfirmDraft', { task_id })),
    discard: () =>
      void perform('discard', async () => {
        await call('schedule.DiscardDraft', { task_id });
        return 'gone';
      }),
  };
}

async function findTask(
  call: ApiClient['call'],
  projectId: string | undefined,
  taskId: string,
): Promise<ScheduleTask | undefined> {
  for await (const items of schedulePages(call, { project_id: projectId })) {
    const found = items.find(({ task_id }) => task_id === taskId);
    if (found) return found;
  }
  return undefined;
}
