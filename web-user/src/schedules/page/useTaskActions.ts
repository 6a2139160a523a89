import type { OperationId } from '@qd/contracts/operations.ts';
import type { ScheduleTask } from '@qd/contracts/schedule.ts';
import { ApiError } from '@qd/core/api/errors.ts';
import { useRef, useState } from 'react';
import { uiErrorText } from '#app/services/errorText.ts';
import type { SchedulesHost } from './SchedulesRoute.tsx';

export interface TaskActionsOptions extends Pick<SchedulesHost, 'call' | 'toast'> {
  reload: () => Promise<void>;
  /** The service wants a plan or a server first. */
  onRefused: (text: string) => void;
}

/** Changes tasks, one at a time. The next one can begin once the list shows the last. */
export function useTaskActions({ call, toast, reload, onRefused }: TaskActionsOptions) {
  const isAtWork = useRef(false);
  const [isBusy, setIsBusy] = useState(false);

  function setAtWork(value: boolean): void {
    isAtWork.current = value;
    setIsBusy(value);
  }

  /** Settles with the request; rejects when it fails. */
  async function perform(
    operation: OperationId,
    params: object,
    doneText: (answer: ScheduleTask) => string,
  ): Promise<void> {
    if (isAtWork.current) return;
    setAtWork(true);
    try {
      toast(doneText(await call<ScheduleTask>(operation, params)));
    } catch (error) {
      setAtWork(false);
      if (needsPlanOrServer(error)) onRefused(uiErrorText(error));
      throw error;
    }
    void reload().finally(() => setAtWork(false));
  }

  return {
    isBusy,
    perform,
    /** Tells of a failure, too. */
    act: (...action: Parameters<typeof perform>): void => {
      perform(...action).catch((error: unknown) => toast(uiErrorText(error), { error: true }));
    },
  };
}

function needsPlanOrServer(error: unknown): boolean {
  return error instanceof ApiError && (error.status === 402 || error.code === 'ENV_NOT_READY');
}
