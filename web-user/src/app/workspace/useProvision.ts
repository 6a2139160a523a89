import { useCallback, useEffect, useMemo, useState } from 'react';
import { createWaitingPlace, type WaitingAction } from './waitingAction.ts';
import type { ProvisionWait } from './workspaceContext.ts';

/**
 * An action that waits for the cloud server, and the sheet that shows how far the server is.
 *
 *   closed → open → done: the action runs
 *     ↑        │      │
 *     └────────┴──────┘ closed by hand: the action is given up
 */
export function useProvision(ready: boolean): {
  provision: ProvisionWait;
  waitForServer: (action: WaitingAction) => void;
} {
  const [stage, setStage] = useState<'closed' | 'open' | 'done'>('closed');
  const [waiting] = useState(createWaitingPlace);
  if (ready && stage === 'open') setStage('done');

  useEffect(() => {
    if (stage === 'done') waiting.take()?.run();
  }, [stage, waiting]);

  const waitForServer = useCallback(
    (action: WaitingAction) => {
      waiting.put(action);
      setStage('open');
    },
    [waiting],
  );
  const closeSheet = useCallback(() => {
    waiting.put(undefined);
    setStage((current) => (current === 'open' ? 'closed' : current));
  }, [waiting]);
  const closeDone = useCallback(
    () => setStage((current) => (current === 'done' ? 'closed' : current)),
    [],
  );
  const provision = useMemo(
    () => ({
      sheet: stage === 'open',
      done: stage === 'done',
      closeSheet,
      closeDone,
    }),
    [stage, closeSheet, closeDone],
  );
  return { provision, waitForServer };
}
