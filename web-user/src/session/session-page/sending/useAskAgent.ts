import { useMemo } from 'react';
import { useT } from '#kit/text/useT.ts';
import type { AskAgent } from '#panel/session-drawer/index.ts';
import { MAX_QUEUED } from '../../composer/index.ts';
import { composerTexts } from '../../composer/composerTexts.ts';
import type { Sending } from './useSending.ts';

/** Lets what stands beside the chat write to the agent. */
export function useAskAgent({ send, isRefusing, refusal, disabledReason }: Sending): AskAgent {
  const t = useT();
  const why = isRefusing
    ? t(composerTexts.queueFull, { n: MAX_QUEUED })
    : (disabledReason ?? refusal);
  return useMemo(() => {
    if (why !== undefined) return { why };
    return {
      run(text, onSent) {
        void Promise.resolve(send({ text })).then((isTaken) => isTaken && onSent?.());
      },
    };
  }, [why, send]);
}
