/*
 * Answers a host's requests to list the sessions of other tools and to turn one of them into a
 * file that it can upload. The list gives each session an id, and `prepare` and `pack` take that
 * id back through `findFile`. `prepare` copies a Claude Code session line by line, while `pack`
 * gathers a Codex session as events and archives them with a manifest. Both redact with a redactor
 * of their own and end in `writeCopy`, which bounds, hashes and stores the result.
 */
import { createHash } from 'node:crypto';
import { open, rm } from 'node:fs/promises';
import path from 'node:path';
import type { SessionPackageManifest } from '@qd/contracts/sessionImport.ts';
import { HelperFailure, requireText } from '../failure.ts';
import { packFiles } from '../packFiles.ts';
import type { Methods, Params } from '../protocol.ts';
import { claudeCode, copyOfLine } from './claudeCode.ts';
import { codex, readTranscript } from './codex.ts';
import { createRedactor } from './redactor.ts';
import { findSessionFile, readLines, type SessionFile } from './sessionFiles.ts';
import {
  findSessions,
  readSessionFacts,
  SESSION_TOOLS,
  type FoundSession,
  type SessionTool,
} from './tools.ts';

/**
 * Holds twice: for the recorded file before it is read, and for the copy while it is written.
 */
const MAX_BYTES = 50 * 1024 * 1024;
/** The host takes no answer of more than 4 MiB. */
const MAX_LIST_LENGTH = 3.5 * 1024 * 1024;

/**
 * The sessions of other tools on this computer, on their way into the user's chats. No secret that
 * stands in them leaves here, whether somebody wrote it or a tool printed it.
 */
export function createSessionImports({ home }: { home: string }): Methods {
  return {
    async 'session_import.list'(params) {
      const source = params?.source ?? 'claude_code';
      const tool = SESSION_TOOLS.find((known) => known.source === source);
      if (!tool) throw new HelperFailure('INVALID_ARGUMENT', '不认识这个来源');
      const found = await findSessions(home, tool);
      // Internal sessions are taken out before the list is cut to length, so they use up no room
      // and `internal_count` covers all of them.
      const sessions = found.filter(({ isInternal }) => !isInternal);
      return {
        source,
        sessions: newestThatFit(sessions.map((session) => listed(session, tool))),
        max_bytes: MAX_BYTES,
        internal_count: found.length - sessions.length,
      };
    },

    async 'session_import.prepare'(params) {
      const file = await findFile(params, claudeCode);
      // Without lines, only the file itself can tell the id: `one.jsonl` gives `one`. No line has
      // to be read for it.
      const { originalSessionId } = claudeCode.factsOf([], file);
      const redactor = createRedactor();
      // A generator, so only the line at hand is in memory. Nothing runs until `writeCopy` asks
      // for the first piece.
      async function* copyLines() {
        for await (const line of readLines(file)) {
          const copy = copyOfLine(line, originalSessionId);
          if (copy) yield Buffer.from(`${JSON.stringify(redactor.redact(copy))}\n`);
        }
      }
      const written = await writeCopy(params, copyLines());
      // `redactor.hits` is complete only now that `writeCopy` has drawn every line; read earlier,
      // it would be too low.
      const about = { original_session_id: originalSessionId, redact_hits: redactor.hits };
      return { format: 'claude_jsonl', ...written, ...about };
    },

    async 'session_import.pack'(params) {
      const file = await findFile(params, codex);
      // The title comes back already redacted and cut, so it can go into the manifest as it is.
      // What was masked in it doesn't count in `redact_hits`.
      const facts = await readSessionFacts(codex, file);
      const redactor = createRedactor();
      const events = await readTranscript(readLines(file), redactor);
      const manifest: SessionPackageManifest = {
        version: 1,
        source: 'codex',
        session_id: facts.originalSessionId,
        title: facts.title,
        harness: 'codex',
        model: facts.model || undefined,
        created_at: facts.startedAt || undefined,
        last_active_at: facts.updatedAt || undefined,
        counts: { messages: events.filter(({ type }) => type === 'message').length },
      };
      const archive = await packFiles({
        'manifest.json': JSON.stringify(manifest),
        'events.jsonl': events.map((event) => `${JSON.stringify(event)}\n`).join(''),
      });
      const written = await writeCopy(params, [archive]);
      const about = { original_session_id: facts.originalSessionId, redact_hits: redactor.hits };
      return { format: 'cshare', ...written, ...about };
    },
  };

  // Undoes the id that the list gave: `cx:2026/03/01/rollout-1.jsonl` becomes the place
  // `2026/03/01/rollout-1.jsonl`. The id comes from outside, so `findSessionFile` tests its form
  // and refuses links before anything is opened.
  async function findFile(params: Params, tool: SessionTool): Promise<SessionFile> {
    const id = requireText(params, 'id');
    const place = id.startsWith(tool.idPrefix) ? id.slice(tool.idPrefix.length) : '';
    const file = await findSessionFile(path.join(home, tool.folder), tool.form, place);
    if (!file) throw new HelperFailure('NOT_FOUND', '这台电脑上没有这个会话');
    if (file.byteSize > MAX_BYTES) throw new HelperFailure('TOO_LARGE', '会话太大');
    return file;
  }
}

/**
 * Leaves out the path on this computer and the two marks that the list has already used. The
 * file's time goes from milliseconds to whole seconds, so 1999.5 becomes 1.
 */
function listed({ id, file, ...facts }: FoundSession, { source }: SessionTool) {
  return {
    id,
    source,
    project_dir: path.posix.dirname(file.place),
    cwd: facts.cwd,
    original_session_id: facts.originalSessionId,
    title: facts.title,
    started_at: facts.startedAt,
    updated_at: facts.updatedAt,
    model: facts.model,
    modified_at: Math.floor(file.modifiedMs / 1000),
    byte_size: file.byteSize,
    too_large: file.byteSize > MAX_BYTES,
  };
}

/** Whoever has worked with a tool for years has thousands of sessions. */
function newestThatFit<Entry extends object>(newestFirst: readonly Entry[]): Entry[] {
  // Grows for entries that are left out too. Once one doesn't fit, no later and smaller one slips
  // in, and the result is an unbroken run of the newest. The 1 is for the comma between entries.
  let length = 0;
  return newestFirst.filter((entry) => {
    length += JSON.stringify(entry).length + 1;
    return length <= MAX_LIST_LENGTH;
  });
}

/** Writes what the host uploads into the host's folder. The host removes it. */
async function writeCopy(
  params: Params,
  pieces: AsyncIterable<Uint8Array> | Iterable<Uint8Array>,
): Promise<{ path: string; byte_size: number; sha256: string }> {
  const file = path.join(requireText(params, 'out_dir'), crypto.randomUUID());
  const hash = createHash('sha256');
  let byte_size = 0;
  // `wx` fails rather than write over a file that is already there, and the mode lets only the
  // owner read the copy.
  const handle = await open(file, 'wx', 0o600);
  try {
    for await (const piece of pieces) {
      // Counted before it is written, so the file never grows beyond the limit. Each `writeFile`
      // on the open handle goes on where the last one stopped.
      byte_size += piece.length;
      if (byte_size > MAX_BYTES) throw new HelperFailure('TOO_LARGE', '会话太大');
      hash.update(piece);
      await handle.writeFile(piece);
    }
    if (byte_size === 0) throw new HelperFailure('UNSUPPORTED_FORMAT', '会话里没有消息');
  } catch (error) {
    // Covers failures in reading and redacting as well, since they surface in the loop above. The
    // host learns the path only on success, so it couldn't remove a half-written file itself.
    await rm(file, { force: true });
    throw error;
  } finally {
    await handle.close();
  }
  return { path: file, byte_size, sha256: hash.digest('hex') };
}
