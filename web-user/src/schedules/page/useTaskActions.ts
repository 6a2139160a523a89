import { ApiError } from '@qd/core/api/errors.ts';
import { useRef, useState } from 'react';
import { uiErrorText } from '#app/services/errorText.ts';
import type { SchedulesHost } from './SchedulesRoute.tsx';

export interface TaskActionsOptions extends Pick<SchedulesHost, 'toast'> {
  reload: () => Promise<void>;
  /** The service wants a plan or a server first. */
  onRefused: (text: string) => void;
}

/** Changes tasks, and is busy until the list shows the last change. */
export function useTaskActions({ toast, reload, onRefused }: TaskActionsOptions) {
  const atWork = useRef(0);
  const [isBusy, setIsBusy] = useState(false);

  function count(change: 1 | -1): void {
    atWork.current += change;
    setIsBusy(atWork.current > 0);
  }

  /** Always sends: its caller takes its end for done. Rejects when that fails. */
  async function perform<Answer>(
    send: () => Promise<Answer>,
    doneText: (answer: Answer) => string,
  ): Promise<void> {
    count(1);
    try {
      toast(doneText(await send()));
    } catch (error) {
      if (needsPlanOrServer(error)) onRefused(uiErrorText(error));
      throw error;
    } finally {
      // After a failure too: it may have been done, and only the answer lost.
      void reload().finally(() => count(-1));
    }
  }

  return {
    isBusy,
    perform,
    /** For buttons of the page, one at a time. Tells of a failure, too. */
    act: <Answer>(...action: Parameters<typeof perform<Answer>>): void => {
      if (atWork.current > 0) return;
      perform(...action).catch((error: unknown) => toast(uiErrorText(error), { error: true }));
    },
  };
}

function needsPlanOrServer(error: unknown): boolean {
  return error instanceof ApiError && (error.status === 402 || error.code === 'ENV_NOT_READY');
}
