/*
 * Turns the record of a cloud server into the label, tone and one-line text of a badge. A pending
 * operation goes before the state: its kind gives the label, the tone is always info, and the
 * start time is added when it can be read. Without one, the state picks label and tone from a
 * table. Words that the tables lack are shown as they came, so a new state or kind still gives a
 * badge.
 */
import { serviceNow } from '@qd/browser/serviceClock.ts';
import type { Environment } from '@qd/contracts/workspace.ts';
import { parseTimeMs } from '@qd/core/time.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import { formatPair, type TextPair } from '@qd/core/text.ts';
import { JUST_NOW, relativeTime } from '../sessions/times.ts';

/** The state of the cloud server, in words. */
export interface EnvStatusBadge {
  label: TextPair;
  tone: 'info' | 'success' | 'neutral' | 'danger';
  /** The service is doing something with it. */
  pending: boolean;
  /** What it is doing, and since when. */
  kind?: string;
  startedText: TextPair | undefined;
  /** All of it in one line. */
  text: TextPair;
}

type StateLabel = Pick<EnvStatusBadge, 'label' | 'tone'>;

const STATES: Readonly<Record<string, StateLabel>> = {
  provisioning: { label: { zh: '启动中', en: 'Starting' }, tone: 'info' },
  running: { label: { zh: '运行中', en: 'Running' }, tone: 'success' },
  retained: { label: { zh: '已挂起（停机保留）', en: 'Suspended (kept)' }, tone: 'neutral' },
  replacing: { label: { zh: '启动中（故障替换）', en: 'Starting (replacing)' }, tone: 'info' },
  deleted: { label: { zh: '已删除', en: 'Deleted' }, tone: 'neutral' },
  failed: { label: { zh: '开通失败', en: 'Setup failed' }, tone: 'danger' },
};

const operationTexts: Readonly<Record<string, TextPair>> = {
  provision: { zh: '开通中', en: 'Setting up' },
  suspend: { zh: '暂停中', en: 'Pausing' },
  resume: { zh: '恢复中', en: 'Resuming' },
  replace: { zh: '更换中', en: 'Replacing' },
  destroy: { zh: '删除中', en: 'Deleting' },
};

const texts = {
  started: { zh: '{ago}开始', en: 'Started {ago}' },
  startedNow: { zh: '刚刚开始', en: 'Just started' },
} satisfies Record<string, TextPair>;

export function envStatusBadge(
  env: Environment | null | undefined,
  nowMs = serviceNow(),
): EnvStatusBadge | undefined {
  if (!env) return undefined;
  const { state, pending_operation: operation } = env;
  // An operation without a kind counts as none, so the badge then falls back to the state.
  if (!operation?.kind) {
    const known = lookUp(STATES, state) ?? { label: asItIs(state), tone: 'neutral' };
    return { ...known, pending: false, startedText: undefined, text: known.label };
  }

  const { kind, started_at } = operation;
  const label = lookUp(operationTexts, kind) ?? asItIs(kind);
  const started = startedText(started_at, nowMs);
  // Both parts are pairs, so each language is put together from its own words: a suspend begun
  // five minutes before `nowMs` gives “Pausing · Started 5 min ago” in English.
  const text = started ? formatPair(asItIs('{label} · {started}'), { label, started }) : label;
  return { label, tone: 'info', pending: true, kind, startedText: started, text };
}

/** For words that this version of the app doesn't know yet, and what is the same in both languages. */
function asItIs(word: string): TextPair {
  return { zh: word, en: word };
}

function startedText(startedAt: string | undefined, nowMs: number): TextPair | undefined {
  // Without a readable start time the badge shows the label alone.
  if (parseTimeMs(startedAt) === undefined) return undefined;
  const ago = relativeTime(startedAt, nowMs);
  return ago === JUST_NOW ? texts.startedNow : formatPair(texts.started, { ago });
}
