import type { TextPair } from '@qd/core/text.ts';
import { useEffect, useRef, type ReactNode } from 'react';
import { useShowToast } from '#app/shell/index.ts';
import { useT } from '#kit/text/useT.ts';
import { useWorkspace } from '#app/workspace/index.ts';
import { provisionState } from './provisionState.ts';

const plusActive: TextPair = { zh: 'Plus 已开通', en: 'You’re on Plus' };

/** Says so when the user's first cloud server has come up while its sheet was open. */
export function ProvisionDoneToast({ children }: { children: ReactNode }) {
  const t = useT();
  const showToast = useShowToast();
  const { env, provision } = useWorkspace();
  const { sheet, done, closeDone } = provision;
  const { ready, failed, restoring } = provisionState(env);
  const isSettingUp = !ready && !failed && !restoring;
  const isFirst = useRef(false);

  useEffect(() => {
    if (sheet) isFirst.current ||= isSettingUp;
    // Closed by hand: the next time it may open for a server that comes back.
    else if (!done) isFirst.current = false;
  }, [sheet, done, isSettingUp]);

  useEffect(() => {
    if (!done) return;
    if (isFirst.current) showToast(t(plusActive));
    isFirst.current = false;
    closeDone();
  }, [done, closeDone, showToast, t]);

  return children;
}
