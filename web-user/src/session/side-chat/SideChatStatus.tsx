import type { ReactNode } from 'react';
import { commonWords } from '#kit/text/commonWords.ts';
import { useLang, useT } from '#kit/text/useT.ts';
import { Button, Shimmer, Status } from '#kit/ui/index.ts';
import type { SideChatState } from './sideChatStore.ts';
import { sideChatTexts as texts, sideChatTurnErrorText } from './sideChatTexts.ts';
import { isSideChatTurnActive } from './sideChatTurns.ts';

export interface SideChatStatusProps {
  state: SideChatState;
  onRetry: (turnId: string) => void;
  onReopen: () => void;
}

/** What the side chat is at, and the way on when it is stuck. Its place is kept while it is empty. */
export function SideChatStatus(props: SideChatStatusProps) {
  return (
    <Status as="div" className="side-chat-status">
      <StatusLine {...props} />
    </Status>
  );
}

function StatusLine({ state, onRetry, onReopen }: SideChatStatusProps): ReactNode {
  const t = useT();
  const blank = useLang() === 'en' ? ' ' : '';
  const { status, error, turns } = state;
  const last = turns.at(-1);

  switch (status) {
    case 'idle':
      return null;
    case 'opening':
      return <Going text={t(texts.opening)} />;
    case 'error':
      return (
        <>
          <span>{error && t(error)}</span>
          <Button size="sm" onClick={onReopen}>
            {t(commonWords.retry)}
          </Button>
        </>
      );
    case 'expired':
      return (
        <>
          <span>{t(texts.expired)}</span>
          <Button size="sm" onClick={onReopen}>
            {t(texts.reopen)}
          </Button>
        </>
      );
    case 'open':
      if (isSideChatTurnActive(last)) return <Going text={t(texts.thinking)} />;
      return (
        <>
          <span>
            {error && t(error) + blank}
            {last?.state === 'failed' &&
              t(texts.replyFailed) + blank + sideChatTurnErrorText(last, t)}
            {last?.state === 'stopped' && t(texts.stopped)}
          </span>
          {(last?.state === 'failed' || last?.state === 'stopped') && (
            <Button size="sm" onClick={() => onRetry(last.turn_id)}>
              {t(last.state === 'failed' ? commonWords.retry : texts.regenerate)}
            </Button>
          )}
        </>
      );
    default:
      return status satisfies never;
  }
}

function Going({ text }: { text: string }) {
  return (
    <span className="qd-shim">
      <Shimmer text={text} />
    </span>
  );
}
