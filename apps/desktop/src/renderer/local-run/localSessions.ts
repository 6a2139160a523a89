/*
 * Turns an untyped answer about sessions on this computer into a checked list, and merges several
 * such lists into one. An entry passes through `parseSession`, which drops it when a required
 * field is bad, while optional fields fall back or stay out. Both ways of building a list end in
 * `newestFirst`.
 */
import { isRecord, textOrEmpty } from '@qd/core/json.ts';
import type { LocalSession, LocalSessionList } from '@qd/core/platform/localImport.ts';

// What the local execution program lists of the sessions that agent tools left on this computer.

const DEFAULT_MAX_BYTES = 50 * 1024 * 1024;
/**
 * The last part allows no slash, so an id can't name anything nested deeper.
 */
const CODEX_ID = /^cx:\d{4}\/\d{2}\/\d{2}\/[A-Za-z0-9._-]+$/;

/** Entries that can't be imported are left out. */
export function parseSessionList(answer: unknown): LocalSessionList {
  // Only a wrong outer shape throws; an empty `sessions` array is a valid list.
  if (!isRecord(answer) || !Array.isArray(answer.sessions)) throw new Error('本机会话列表格式不对');
  const { sessions, max_bytes, internal_count } = answer;
  return {
    sessions: newestFirst(sessions.flatMap((entry) => parseSession(entry) ?? [])),
    maxBytes: isCount(max_bytes) && max_bytes > 0 ? max_bytes : DEFAULT_MAX_BYTES,
    ...(isCount(internal_count) && { internalCount: internal_count }),
  };
}

/** One list of all. The first entry of an id counts. */
export function mergeSessionLists(lists: readonly LocalSessionList[]): LocalSessionList {
  const byId = new Map<string, LocalSession>();
  for (const session of lists.flatMap(({ sessions }) => sessions)) {
    if (!byId.has(session.id)) byId.set(session.id, session);
  }
  // `??` drops missing counts but keeps 0: missing, 0 and 3 give `[0, 3]` and the sum 3. If all
  // are missing, the result has no `internalCount`.
  const counts = lists.flatMap(({ internalCount }) => internalCount ?? []);
  return {
    sessions: newestFirst([...byId.values()]),
    maxBytes: Math.max(DEFAULT_MAX_BYTES, ...lists.map(({ maxBytes }) => maxBytes)),
    ...(counts.length > 0 && { internalCount: counts.reduce((sum, count) => sum + count) }),
  };
}

function parseSession(entry: unknown): LocalSession | undefined {
  if (!isRecord(entry)) return undefined;
  const source = sourceOf(entry.source);
  const id = textOrEmpty(entry.id);
  const projectDir = textOrEmpty(entry.project_dir);
  const originalSessionId = textOrEmpty(entry.original_session_id);
  const { modified_at, message_count, byte_size } = entry;
  if (!source || !id || !projectDir || !originalSessionId) return undefined;
  if (!isCount(modified_at) || !isCount(byte_size)) return undefined;
  // Id and source must agree both ways: a `cx:` id from `claude_code` is dropped, and so is a
  // `codex` entry whose id has another form.
  if (CODEX_ID.test(id) !== (source === 'codex')) return undefined;

  // `modified_at` is scaled by 1000, so 12 becomes 12000. A bad message count becomes 0, whereas a
  // bad size has already dropped the entry.
  return {
    id,
    source,
    projectDir,
    originalSessionId,
    modifiedAt: modified_at * 1000,
    messageCount: isCount(message_count) ? message_count : 0,
    byteSize: byte_size,
    tooLarge: entry.too_large === true,
    ...texts({
      cwd: entry.cwd,
      title: entry.title,
      startedAt: entry.started_at,
      updatedAt: entry.updated_at,
      model: entry.model,
    }),
  };
}

/** Lists of before Codex was read name no source. */
function sourceOf(source: unknown): LocalSession['source'] | undefined {
  if (source === undefined || source === null || source === 'claude_code') return 'claude_code';
  return source === 'codex' ? 'codex' : undefined;
}

/** Those fields that hold a text. */
function texts<Name extends string>(fields: Record<Name, unknown>): Partial<Record<Name, string>> {
  const filled = Object.entries(fields).filter(([, value]) => textOrEmpty(value) !== '');
  return Object.fromEntries(filled) as Partial<Record<Name, string>>;
}

function newestFirst(sessions: LocalSession[]): LocalSession[] {
  // `toSorted` returns a new array and keeps entries of equal time in their given order.
  return sessions.toSorted((a, b) => b.modifiedAt - a.modifiedAt);
}

function isCount(value: unknown): value is number {
  // `NaN`, infinities and negative numbers fail; 0 and fractions pass.
  return typeof value === 'number' && Number.isFinite(value) && value >= 0;
}
