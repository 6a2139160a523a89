import type { Session } from '@qd/contracts/session.ts';
import type { TextPair } from '@qd/core/text.ts';
import { useMemo } from 'react';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT, type Translate } from '#kit/text/useT.ts';
import { useAppServices } from '../AppServicesProvider.tsx';
import { needsUser } from '../sessions/index.ts';
import { useStore } from '../useStore.ts';
import type { ShellSessions } from './sessionLists.ts';
import { useShellSessions } from './useShellSessions.ts';

const texts = {
  waitOne: { zh: '返回 · {n} 个任务等你处理', en: 'Back · {n} needs you' },
  waitMany: { zh: '返回 · {n} 个任务等你处理', en: 'Back · {n} need you' },
  unread: { zh: '返回 · {n} 个任务已完成', en: 'Back · {n} finished' },
  run: { zh: '返回 · {n} 个任务进行中', en: 'Back · {n} running' },
} satisfies Record<string, TextPair>;

/** What waits behind the settings, for their back button. */
export interface SettingsBack {
  kind: 'wait' | 'unread' | 'run' | null;
  count: number;
  label: string;
}

export function useSettingsBack(): SettingsBack {
  const t = useT();
  const sessions = useShellSessions();
  const unreadCount = useStore(useAppServices().stores.sidebar, countUnread);
  return useMemo(() => settingsBack(sessions, unreadCount, t), [sessions, unreadCount, t]);
}

function countUnread({ unreadBySession }: { unreadBySession: object }): number {
  return Object.keys(unreadBySession).length;
}

/** The most urgent thing that waits behind the settings. */
export function settingsBack(
  lists: ShellSessions,
  unreadCount: number,
  t: Translate,
): SettingsBack {
  const listed = Object.values(lists).flat();
  const countOf = (...states: Session['state'][]) =>
    listed.filter(({ state }) => states.includes(state)).length;

  const waiting = listed.filter(needsUser).length;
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
