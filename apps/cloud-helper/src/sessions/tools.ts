import path from 'node:path';
import { redactSecrets } from '@qd/core/redact.ts';
import { cutText } from '@qd/core/text.ts';
import { claudeCode } from './claudeCode.ts';
import { codex } from './codex.ts';
import { listSessionFiles, readEnds, type SessionFile, type SessionLine } from './sessionFiles.ts';

/** An agent's tool on this computer, whose sessions can become chats. */
export interface SessionTool {
  source: 'claude_code' | 'codex';
  /** Holds its sessions, below the home folder. */
  folder: string;
  /** Of the places of their files in it. */
  form: RegExp;
  /** Before a file's place, it makes the session's id. */
  idPrefix: string;
  /** From the first and the last lines. */
  factsOf: (lines: readonly SessionLine[], file: SessionFile) => SessionFacts;
}

/** Texts are empty or missing where the tool has recorded none. */
export interface SessionFacts {
  originalSessionId: string;
  /** Nobody has said anything in it. */
  isEmpty: boolean;
  /** A task that the tool gave itself, such as a review or a subagent's. */
  isInternal: boolean;
  cwd?: string;
  title?: string;
  startedAt?: string;
  updatedAt?: string;
  model?: string;
}

export interface FoundSession extends SessionFacts {
  id: string;
  file: SessionFile;
}

export const SESSION_TOOLS: readonly SessionTool[] = [claudeCode, codex];

/** How many files are open at once. */
const BATCH = 16;
/** Most sessions begin with a few words; some with pages of notes, or of what the user has pasted. */
const HEAD_BYTES = [24 * 1024, 512 * 1024];
const MAX_TITLE = 200;

/** The sessions that a tool has left on this computer, newest first. */
export async function findSessions(home: string, tool: SessionTool): Promise<FoundSession[]> {
  const files = await listSessionFiles(path.join(home, tool.folder), tool.form);
  files.sort((a, b) => b.modifiedMs - a.modifiedMs);
  const sessions: FoundSession[] = [];
  for (let start = 0; start < files.length; start += BATCH) {
    const batch = files.slice(start, start + BATCH).map(async (file) => {
      return { id: tool.idPrefix + file.place, file, ...(await readSessionFacts(tool, file)) };
    });
    sessions.push(...(await Promise.all(batch)));
  }
  return sessions.filter(({ isEmpty }) => !isEmpty);
}

export async function readSessionFacts(
  tool: SessionTool,
  file: SessionFile,
): Promise<SessionFacts> {
  let facts = tool.factsOf([], file);
  for (const bytes of HEAD_BYTES) {
    facts = tool.factsOf(await readEnds(file, bytes).catch(() => []), file);
    if (facts.title || facts.isInternal || file.byteSize <= bytes) break;
  }
  // Redacted before it is cut: half a secret would pass unseen.
  const title = redactSecrets(facts.title ?? '').trim();
  return { ...facts, title: cutText(title, MAX_TITLE) };
}
