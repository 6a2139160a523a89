import { ApiError } from '@qd/core/api/errors.ts';
import { useState } from 'react';
import { uiErrorText } from '#app/services/errorText.ts';
import type { SchedulesHost } from './SchedulesRoute.tsx';

export interface TaskActionsOptions extends Pick<SchedulesHost, 'toast'> {
  reload: () => Promise<void>;
  /** The service wants a plan or a server first. */
  onRefused: (text: string) => void;
}

export type TaskAction = 'run' | 'renew' | 'toggle' | 'delete';

/** Changes tasks, one at a time. */
export function useTaskActions({ toast, reload, onRefused }: TaskActionsOptions) {
  const [doing, setDoing] = useState<TaskAction>();

  /** Says what `change` tells once it is done. Rejects when that fails. */
  async function perform(action: TaskAction, change: () => Promise<string>): Promise<void> {
    setDoing(action);
    try {
      toast(await change());
    } catch (error) {
      if (needsPlanOrServer(error)) onRefused(uiErrorText(error));
      throw error;
    } finally {
      setDoing(undefined);
      // After a failure too: it may have been done, and only the answer lost.
      void reload();
    }
  }

  return {
    doing,
    perform,
    /** For buttons of the page. Tells of a failure, too. */
    act: (...action: Parameters<typeof perform>): void => {
      perform(...action).catch((error: unknown) => toast(uiErrorText(error), { error: true }));
    },
  };
}

function needsPlanOrServer(error: unknown): boolean {
  return error instanceof ApiError && (error.status === 402 || error.code === 'ENV_NOT_READY');
}
