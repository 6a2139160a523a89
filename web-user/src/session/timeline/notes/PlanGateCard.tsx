import { serviceNow } from '@qd/browser/serviceClock.ts';
import {
  pickPlusLead,
  PLUS_CARD_DELAY_MS,
  PLUS_LEAD_CPS,
  PLUS_LEAD_DELAY_MS,
} from '@qd/core/domain/notices/planGate.ts';
import { PLUS_SOURCE } from '@qd/core/domain/notices/modelSwitch.ts';
import { parseTimeMs } from '@qd/core/time.ts';
import type { TextPair } from '@qd/core/text.ts';
import { memo, use, useEffect, useState } from 'react';
import { useLang, useT } from '#kit/text/useT.ts';
import { Badge, Button, classNames, Icon, useAnnouncement, VendorIcon } from '#kit/ui/index.ts';
import { PlusContext, type PlusEnv } from '../rows/rowContexts.ts';
import type { RowProps } from '../rows/rowRenderer.ts';
import { Note } from './Note.tsx';
import './PlanGateCard.css';

const texts = {
  title: { zh: '升级到 Plus', en: 'Upgrade to Plus' },
  sub: { zh: '你的云主机 + 顶尖模型', en: 'Your own cloud server + top models' },
  up: { zh: '升级', en: 'Upgrade' },
  done: { zh: '已升级到 Plus，开始处理', en: 'You’re on Plus — getting started' },
} satisfies Record<string, TextPair>;

const VENDORS = {
  openai: 'OpenAI',
  anthropic: 'Anthropic',
  deepseek: 'DeepSeek',
  google: 'Gemini',
};

/** How long after its message the answer still counts as just given. */
const FRESH_MS = 60_000;
/** Longer than the card takes to come in. */
const CARD_IN_MS = 1000;
/** The messages whose answer the user has seen coming. */
const seen = new Set<string>();

export interface PlanGateCardProps {
  /** The message that waits for the paid plan. */
  clientMsgId: string;
  at?: string;
  /** The newest message that waits offers the plan. */
  card: boolean;
  /** The plan is there, and the agent begins. */
  done: boolean;
  /** In place of what the page around does. */
  onUpgrade?: PlusEnv['upgrade'];
}

/** The answer to a task that needs the paid plan. It is typed the first time, as if by the agent. */
export const PlanGateCard = memo(function PlanGateCard({
  clientMsgId,
  at,
  card,
  done,
  onUpgrade,
}: PlanGateCardProps) {
  const t = useT();
  const language = useLang();
  const plus = use(PlusContext);
  const upgrade = onUpgrade ?? plus.upgrade;
  const lead = Array.from(pickPlusLead(clientMsgId, language));
  const typedAt = (position: number) =>
    PLUS_LEAD_DELAY_MS + Math.round((position * 1000) / PLUS_LEAD_CPS[language]);
  const cardDelayMs = typedAt(lead.length) + PLUS_CARD_DELAY_MS;
  const isTyped = useFirstSight(clientMsgId, at, cardDelayMs + CARD_IN_MS);
  useAnnouncement(isTyped && [lead.join(''), card && t(texts.title)].filter(Boolean).join(' '));

  return (
    <div
      className={classNames('cx-plusc', isTyped && 'nw')}
      data-plus-gate={done ? 'done' : card ? 'card' : 'lead'}
    >
      <p className="cx-pl-lead">
        {isTyped ? (
          <>
            <span role="img" aria-label={lead.join('')}>
              {lead.map((character, position) => (
                <span
                  key={position}
                  className="cx-pl-ch"
                  style={{ animationDelay: `${typedAt(position)}ms` }}
                  aria-hidden
                >
                  {character}
                </span>
              ))}
            </span>
            <span className="cx-think" aria-hidden>
              <i />
              <i />
              <i />
            </span>
          </>
        ) : (
          lead.join('')
        )}
      </p>
      {card && (
        <div
          className="cx-plusc-card"
          style={isTyped ? { animationDelay: `${cardDelayMs}ms` } : undefined}
        >
          <div className="cx-plusc-tx">
            <b>
              <Badge tone="brand">
                <Icon name="sparkle" size={12} className="cx-sparkle" />
                {PLUS_SOURCE}
              </Badge>
              {t(texts.title)}
            </b>
            <small>{t(texts.sub)}</small>
          </div>
          <span
            className="cx-plus-logos"
            role="img"
            aria-label={Object.values(VENDORS).join(' · ')}
          >
            {Object.keys(VENDORS).map((vendor) => (
              <i key={vendor}>
                <VendorIcon vendor={vendor} size={13} />
              </i>
            ))}
          </span>
          {upgrade && (
            <Button variant="primary" className="cx-plus-up" onClick={() => upgrade(clientMsgId)}>
              <Icon name="sparkle" size={14} className="cx-sparkle" />
              <span>{t(texts.up)}</span>
            </Button>
          )}
        </div>
      )}
      {done && (
        <Note icon="okcircle" className="cx-plus-done">
          <span>{t(texts.done)}</span>
        </Note>
      )}
    </div>
  );
});

export function PlanGateRow({ row: { clientMsgId, at, card, done } }: RowProps<'planGate'>) {
  return <PlanGateCard clientMsgId={clientMsgId} at={at} card={card} done={done} />;
}

/** Whether the answer to a message is coming in. It does so once, while the user sees it first. */
function useFirstSight(clientMsgId: string, at: string | undefined, durationMs: number): boolean {
  const [isComing, setIsComing] = useState(
    () => !seen.has(clientMsgId) && Math.abs((parseTimeMs(at) ?? NaN) - serviceNow()) < FRESH_MS,
  );
  // Not while drawing, which React may begin more than once.
  useEffect(() => void seen.add(clientMsgId), [clientMsgId]);
  // Style sheets would play it again whenever a hidden page comes back.
  useEffect(() => {
    if (!isComing) return undefined;
    const timer = setTimeout(() => setIsComing(false), durationMs);
    return () => clearTimeout(timer);
  }, [isComing, durationMs]);
  return isComing;
}
