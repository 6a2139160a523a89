import { useMemo } from 'react';
import { useT } from '#kit/text/useT.ts';
import type { AskAgent } from '#panel/session-drawer/index.ts';
import { MAX_QUEUED } from '../../composer/index.ts';
import { composerTexts } from '../../composer/composerTexts.ts';
import type { Sending } from './useSending.ts';

/** Lets what stands beside the chat write to the agent. `why` says that nobody can write now. */
export function useAskAgent(
  { send, isRefusing }: Pick<Sending, 'send' | 'isRefusing'>,
  why: string | undefined,
): AskAgent {
  const t = useT();
  const reason = isRefusing ? t(composerTexts.queueFull, { n: MAX_QUEUED }) : why;
  return useMemo(() => {
    if (reason !== undefined) return { why: reason };
    return {
      run(text, onSent) {
        void Promise.resolve(send({ text })).then((isTaken) => isTaken && onSent?.());
      },
    };
  }, [reason, send]);
}
