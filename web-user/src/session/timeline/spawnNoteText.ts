import type { SpawnNote, SpawnStatus } from '@qd/core/domain/subagents/spawn.ts';
import { formatMessage, type Language, type TextTemplate } from '@qd/core/text.ts';
import { userRowTexts } from './userRowTexts.ts';

const HEADS: Readonly<Record<SpawnStatus, TextTemplate>> = {
  done: userRowTexts.spawnDoneBare,
  stopped: userRowTexts.spawnStopped,
  interrupted: userRowTexts.spawnInterrupted,
  failed: userRowTexts.spawnFailed,
  waiting: userRowTexts.spawnWaiting,
};

/** What a sub-session reported back, in one line. */
export function spawnNoteText({ status, title, summary }: SpawnNote, language: Language): string {
  if (status === undefined) return userRowTexts.spawnUnknown[language];

  const name = title || userRowTexts.spawnUntitled[language];
  if (status === 'done' && summary) {
    return formatMessage(userRowTexts.spawnDone, language, { title: name, summary });
  }
  const head = formatMessage(HEADS[status], language, { title: name });
  if (!summary) return head;
  return formatMessage(userRowTexts.spawnWithSummary, language, { head, summary });
}
