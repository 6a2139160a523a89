import type { LocalSession } from '@qd/core/platform/localImport.ts';
import { translate } from '#kit/text/language.ts';
import type { FailedImport, ImportOutcome } from '../outcome.ts';
import { importSession, type ImportSessionOptions } from './importSession.ts';
import { localTexts as texts } from './localTexts.ts';

export interface ImportBatchOptions extends Omit<ImportSessionOptions, 'projectId' | 'signal'> {
  signal: AbortSignal;
  /** By working folder. */
  projects: ReadonlyMap<string, string>;
  onStart: (session: LocalSession) => void;
  onEnd: (session: LocalSession, outcome: ImportOutcome) => void;
}

export interface BatchResult {
  /** Those that have become new chats, with the ids of these. */
  imported: { session: LocalSession; chatId: string }[];
  /** The chats of those that were imported before. */
  earlierChatIds: string[];
  failedIds: string[];
}

/**
 * Imports one session after the other. When nothing more can be imported today, the service isn't
 * asked for the rest. Without a result, the user has left meanwhile.
 */
export async function importBatch(
  sessions: readonly LocalSession[],
  { projects, onStart, onEnd, ...options }: ImportBatchOptions,
): Promise<BatchResult | undefined> {
  const result: BatchResult = { imported: [], earlierChatIds: [], failedIds: [] };
  let limit: FailedImport | undefined;
  for (const session of sessions) {
    if (options.signal.aborted) return undefined;
    let outcome: ImportOutcome | undefined = limit;
    if (!outcome) {
      const projectId = projects.get(session.cwd ?? '');
      onStart(session);
      outcome = await importSession(session, { ...options, ...(projectId && { projectId }) });
      if (options.signal.aborted) return undefined;
    }
    onEnd(session, outcome);
    if (outcome.ok) result.imported.push({ session, chatId: outcome.sessionId });
    else if (outcome.sessionId) result.earlierChatIds.push(outcome.sessionId);
    else result.failedIds.push(session.id);
    if (!outcome.ok && outcome.quota) limit = outcome;
  }
  return result;
}

/** What came of it, in one line. */
export function batchNotice(
  { imported, earlierChatIds, failedIds }: BatchResult,
  skippedCount: number,
): string {
  const parts = [
    [texts.importedCount, imported.length],
    [texts.importedBefore, earlierChatIds.length],
    [texts.failedCount, failedIds.length],
    [texts.skippedCount, skippedCount],
  ] as const;
  const words = parts.flatMap(([text, n]) => (n > 0 ? translate(text, { n }) : []));
  const sentence = `${words.join(translate(texts.comma))}${translate(texts.stop)}`;
  const isShorter = imported.length + earlierChatIds.length > 0;
  return isShorter ? `${sentence} ${translate(texts.noLongerListed)}` : sentence;
}
