import { useReducer } from 'react';
import { useT } from '#kit/text/useT.ts';
import {
  Badge,
  Button,
  classNames,
  CopyButton,
  Icon,
  IconButton,
  useAnnouncement,
  useInterval,
} from '#kit/ui/index.ts';
import { timeAgo } from '../sessions/index.ts';
import { noticeDetails } from './describeNotice.ts';
import type { NoticeAction, NoticeHandlers, NoticeItem } from './noticeStack.ts';
import { noticeTexts } from './noticeTexts.ts';

export interface NoticeCardProps {
  item: NoticeItem;
  /** How many others lie under it. */
  more?: number;
  dispatch: (action: NoticeAction) => void;
  onRetry: () => void;
  onAct: NoticeHandlers['act'];
  onExpand?: () => void;
}

/** One failure: what it is, what to do, one button. */
export function NoticeCard({ item, more = 0, dispatch, onExpand, ...actions }: NoticeCardProps) {
  const t = useT();
  const { id, state, look, effect, count, raw = false } = item;
  const isOk = state === 'ok';
  const isWarning = look.tone === 'warn';
  const title = t(isOk ? noticeTexts.resolved : look.title);
  // The rest of the card may change with each second.
  useAnnouncement(isWarning && title);

  return (
    <div
      className={classNames('ce', isOk ? 'ok' : isWarning && 'warn', effect)}
      data-ce={id}
      role={isWarning ? 'status' : 'alert'}
      aria-live={isWarning ? 'off' : undefined}
    >
      <Icon name={isOk ? 'okcircle' : state === 'busy' ? 'loader' : look.icon} />
      <div className="ce-t">
        {title}
        {count > 1 && !isOk && <CountBadge key={count} count={count} at={item.at} />}
        {more > 0 && (
          <Button
            variant="ghost"
            size="sm"
            className="ce-fold"
            aria-label={t(noticeTexts.moreExpand, { n: more })}
            onClick={onExpand}
          >
            {t(noticeTexts.more, { n: more })}
          </Button>
        )}
      </div>
      <div className="ce-a">
        {!isOk && (
          <Button
            variant="ghost"
            size="sm"
            aria-expanded={raw}
            onClick={() => dispatch({ type: 'raw', id })}
          >
            {t(noticeTexts.details)}
          </Button>
        )}
        <ActionButton item={item} {...actions} />
        <IconButton
          size="sm"
          icon="close"
          label={t(noticeTexts.dismiss)}
          onClick={() => dispatch({ type: 'leave', id })}
        />
      </div>
      <NoticeHint item={item} />
      {raw && !isOk && <NoticeDetails item={item} />}
    </div>
  );
}

const AGE_REFRESH_MS = 30_000;

function CountBadge({ count, at }: Pick<NoticeItem, 'count' | 'at'>) {
  const t = useT();
  const [, refresh] = useReducer((tick: number) => tick + 1, 0);
  useInterval(refresh, AGE_REFRESH_MS, true);
  return <Badge title={t(noticeTexts.seen, { n: count, ago: t(timeAgo(at)) })}>×{count}</Badge>;
}

type ActionButtonProps = Pick<NoticeCardProps, 'item' | 'onRetry' | 'onAct'>;

/** Only with something behind it. */
function ActionButton({ item, onRetry, onAct }: ActionButtonProps) {
  const t = useT();
  const { look, handlers, state } = item;
  const act = onAct ? look.act : look.act && 'retry';
  if (!act || state === 'ok' || (act === 'retry' && !handlers.retry)) return null;

  const isBusy = state === 'busy';
  return (
    <Button
      size="sm"
      disabled={isBusy}
      aria-busy={isBusy || undefined}
      onClick={() => (act === 'retry' ? onRetry() : onAct?.(act))}
    >
      {t(isBusy ? noticeTexts.retrying : noticeTexts[act])}
    </Button>
  );
}

function NoticeHint({ item: { look, state, left, handlers } }: { item: NoticeItem }) {
  const t = useT();
  if (state === 'ok') {
    const isPreview = look.kind === 'preview';
    return <p className="ce-h">{t(isPreview ? noticeTexts.previewOk : noticeTexts.doneOk)}</p>;
  }
  if (left !== undefined && handlers.retry) {
    return (
      // Nobody wants to hear every second.
      <p className="ce-h" aria-live="off">
        {state === 'busy' ? t(noticeTexts.retrying) : t(noticeTexts.countdown, { left })}
      </p>
    );
  }
  if (look.hint.length === 0) return null;
  return (
    <p className="ce-h">
      {look.hint.map(({ text, code }) => {
        const words = typeof text === 'string' ? text : t(text);
        return code ? <code key={words}>{words}</code> : words;
      })}
    </p>
  );
}

function NoticeDetails({ item }: { item: NoticeItem }) {
  const t = useT();
  const details = noticeDetails(item);
  return (
    <div className="ce-raw" aria-live="off">
      <pre>{details}</pre>
      <CopyButton size="sm" text={details} label={t(noticeTexts.copyDetails)} />
    </div>
  );
}
