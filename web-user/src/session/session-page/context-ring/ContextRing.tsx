import type { TextPair } from '@qd/core/text.ts';
import { useT, type Translate } from '#kit/text/useT.ts';
import { classNames } from '#kit/ui/index.ts';
import './contextRing.css';

const texts = {
  none: { zh: '暂无上下文用量', en: 'No context used yet' },
  used: { zh: '上下文已用 {used} tokens', en: 'Context used: {used} tokens' },
  usedOf: {
    zh: '上下文已用 {pct}% · {used} / {max} tokens',
    en: 'Context {pct}% used · {used} / {max} tokens',
  },
  nearLimit: { zh: ' · 接近上限时自动压缩', en: ' · auto-compacts near the limit' },
} satisfies Record<string, TextPair>;

/** From here on the agent may shorten the chat. */
const HIGH = 0.8;
/** Any use shows. */
const LEAST_ARC = 0.02;

export interface ContextRingProps {
  /** In tokens. */
  used?: number;
  max?: number;
}

/** How full the model's memory of the chat is. */
export function ContextRing({ used = 0, max = 0 }: ContextRingProps) {
  const t = useT();
  const text = ringText(t, used, max);
  const share = max > 0 && used > 0 ? Math.min(used, max) / max : 0;
  const length = 100 * Math.max(share, LEAST_ARC);
  return (
    <span className="ctx-ring" role="img" aria-label={text} data-tip={text} tabIndex={0}>
      <svg viewBox="0 0 16 16" aria-hidden>
        <circle cx="8" cy="8" r="6.5" />
        {share > 0 && (
          <circle
            className={classNames('ctx-ring-arc', share >= HIGH && 'is-high')}
            cx="8"
            cy="8"
            r="6.5"
            pathLength="100"
            strokeDasharray={`${length} 100`}
            transform="rotate(-90 8 8)"
          />
        )}
      </svg>
    </span>
  );
}

function ringText(t: Translate, used: number, max: number): string {
  if (used <= 0) return t(texts.none);
  if (max <= 0) return t(texts.used, { used: shortCount(used) });
  const shown = Math.min(used, max);
  const pct = Math.max(1, Math.round((100 * shown) / max));
  const text = t(texts.usedOf, { pct, used: wholeCount(shown), max: wholeCount(max) });
  return shown / max >= HIGH ? text + t(texts.nearLimit) : text;
}

function shortCount(tokens: number): string {
  if (tokens >= 1_000_000) return `${withoutZero(tokens / 1_000_000)}M`;
  return tokens >= 1000 ? `${withoutZero(tokens / 1000)}k` : String(Math.round(tokens));
}

function withoutZero(count: number): string {
  return count.toFixed(1).replace(/\.0$/, '');
}

function wholeCount(tokens: number): string {
  if (tokens < 1_000_000) return `${Math.round(tokens / 1000)}K`;
  const millions = tokens / 1_000_000;
  return `${Number.isInteger(millions) ? millions : millions.toFixed(1)}M`;
}
