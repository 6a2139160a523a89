import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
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
  waitForServer: (run: () => void) => void;
} {
  const [stage, setStage] = useState<'closed' | 'open' | 'done'>('closed');
  const waiting = useRef<() => void>(undefined);
  if (ready && stage === 'open') setStage('done');

  useEffect(() => {
    if (stage !== 'done') return;
    const run = waiting.current;
    waiting.current = undefined;
    run?.();
  }, [stage]);

  const waitForServer = useCallback((run: () => void) => {
    waiting.current = run;
    setStage('open');
  }, []);
  const closeSheet = useCallback(() => {
    waiting.current = undefined;
    setStage((current) => (current === 'open' ? 'closed' : current));
  }, []);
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
