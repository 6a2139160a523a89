import { ApiError } from '@qd/core/api/errors.ts';
import { useRef, useState } from 'react';
import { uiErrorText } from '#app/services/errorText.ts';
import type { SchedulesHost } from './SchedulesRoute.tsx';

export interface TaskActionsOptions extends Pick<SchedulesHost, 'toast'> {
  reload: () => Promise<void>;
  /** The service wants a plan or a server first. */
  onRefused: (text: string) => void;
}

/** Changes tasks, one at a time. The next one can begin once the list shows the last. */
export function useTaskActions({ toast, reload, onRefused }: TaskActionsOptions) {
  const isAtWork = useRef(false);
  const [isBusy, setIsBusy] = useState(false);

  function setAtWork(value: boolean): void {
    isAtWork.current = value;
    setIsBusy(value);
  }

  /** Settles with the request; rejects when it fails. */
  async function perform<Answer>(
    send: () => Promise<Answer>,
    doneText: (answer: Answer) => string,
  ): Promise<void> {
    if (isAtWork.current) return;
    setAtWork(true);
    try {
      toast(doneText(await send()));
    } catch (error) {
      if (needsPlanOrServer(error)) onRefused(uiErrorText(error));
      throw error;
    } finally {
      // After a failure too: it may have been done, and only the answer lost.
      void reload().finally(() => setAtWork(false));
    }
  }

  return {
    isBusy,
    perform,
    /** Tells of a failure, too. */
    act: <Answer>(...action: Parameters<typeof perform<Answer>>): void => {
      perform(...action).catch((error: unknown) => toast(uiErrorText(error), { error: true }));
    },
  };
}

function needsPlanOrServer(error: unknown): boolean {
  return error instanceof ApiError && (error.status === 402 || error.code === 'ENV_NOT_READY');
}
