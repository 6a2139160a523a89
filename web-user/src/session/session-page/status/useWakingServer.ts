import type { SessionState } from '@qd/contracts/session.ts';
import { useEffect, useRef } from 'react';
import { useWorkspace } from '#app/workspace/index.ts';

/** A sleeping session that gets in line wakes its cloud server, which the page then should show. */
export function useWakingServer(state: SessionState): void {
  const { reloadEnv } = useWorkspace();
  const last = useRef(state);
  useEffect(() => {
    if (last.current === 'suspended' && state === 'queued') void reloadEnv();
    last.current = state;
  }, [state, reloadEnv]);
}
