import type { Session } from '@qd/contracts/session.ts';
import type { TextPair } from '@qd/core/text.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import type { Translate } from '#kit/text/useT.ts';
import { listedSessions } from './sessionLists.ts';
import type { SettingsBack, ShellSessions } from './shellContext.tsx';

const texts = {
  waitOne: { zh: '返回 · {n} 个任务等你处理', en: 'Back · {n} needs you' },
  waitMany: { zh: '返回 · {n} 个任务等你处理', en: 'Back · {n} need you' },
  unread: { zh: '返回 · {n} 个任务已完成', en: 'Back · {n} finished' },
  run: { zh: '返回 · {n} 个任务进行中', en: 'Back · {n} running' },
} satisfies Record<string, TextPair>;

/** The most urgent thing that waits behind the settings. */
export function settingsBack(
  lists: ShellSessions,
  unreadCount: number,
  t: Translate,
): SettingsBack {
  const listed = listedSessions(lists);
  const countOf = (...states: Session['state'][]) =>
    listed.filter(({ state }) => states.includes(state)).length;

  const waiting = countOf('waiting');
  if (waiting > 0) {
    const text = waiting === 1 ? texts.waitOne : texts.waitMany;
    return { kind: 'wait', count: waiting, label: t(text, { n: waiting }) };
  }
  if (unreadCount > 0) {
    return { kind: 'unread', count: unreadCount, label: t(texts.unread, { n: unreadCount }) };
  }
  const running = countOf('running', 'starting', 'queued');
  if (running > 0) return { kind: 'run', count: running, label: t(texts.run, { n: running }) };
  return { kind: null, count: 0, label: t(commonWords.back) };
}
