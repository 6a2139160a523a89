import { createHash, randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { setTimeout as sleep } from 'node:timers/promises';
import type {
  ListImportOriginsResponse,
  LookupSessionImportsResponse,
  SessionImport,
  SessionImportErrorReason,
} from '@qd/contracts/sessionImport.ts';
import type { Agent } from '../agent/agent.ts';
import { firstLine } from '../agent/firstLine.ts';
import { isRunning, isUserMessage, openApprovals, openTurn, toolCalls } from '../agent/history.ts';
import type { Uploads } from '../http/uploads.ts';
import { readAgentLines } from '../imports/agentLines.ts';
import { ImportFault, type ImportedSession } from '../imports/imported.ts';
import { readSessionPackage } from '../imports/sessionPackage.ts';
import {
  projectOf,
  ServiceError,
  type OperationHandlers,
  type Owner,
  type Params,
} from '../operation.ts';
import { invalid, readText, requireText } from '../params.ts';
import type { SessionLog } from '../sessionLog.ts';
import { defineTable, type ServiceState } from '../state.ts';
import { execSiteOf, machineOfFolder } from './machines.ts';
import { newSession, placeOf } from './sessions.ts';
import { readSize } from './uploads.ts';

/**
 * Another tool's session, or a chat's package, on its way here.
 *
 *   pending_upload → processing → succeeded
 *                         └─────→ failed
 */
interface KeptImport extends Omit<SessionImport, 'upload_url'> {
  user_id: string;
  upload_id: string;
  format: string;
  /** As the client has declared it. */
  sha256: string;
  project_id?: string;
  created_at: string;
  source?: ImportedSession['source'];
  original_session_id?: string;
}

const sessionImports = defineTable<KeptImport>('session-imports');

const MAX_BYTES = 50 * 1024 * 1024;
const MAX_LOOKED_UP = 500;
const PROCESSING_MS = 3_000;
const DAY_MS = 24 * 60 * 60_000;

/** Of each, how a file becomes a session. */
const READERS: Readonly<
  Record<string, (bytes: Buffer) => ImportedSession | Promise<ImportedSession>>
> = { cshare: readSessionPackage, claude_jsonl: readAgentLines };

/** Ends what was under way in a service that was killed, and what was never sent in a day. */
export function endLeftImports(state: ServiceState): void {
  for (const kept of sessionImports(state).values()) {
    const isLate = state.now() - Date.parse(kept.created_at) > DAY_MS;
    const isLeft = kept.status === 'processing' || (kept.status === 'pending_upload' && isLate);
    if (!isLeft) continue;
    Object.assign(kept, { status: 'failed', error: { details: { reason: 'interrupted' } } });
    state.table('uploads').delete(kept.upload_id);
  }
}

export interface ImportHandlersOptions {
  agent: Pick<Agent, 'stopSubagent'>;
  uploads: Uploads;
  pace?: number;
}

export function importHandlers({ agent, uploads, pace = 1 }: ImportHandlersOptions) {
  async function process({ import_id, ...kept }: KeptImport, owner: Owner): Promise<void> {
    const change = (fields: Partial<KeptImport>) =>
      sessionImports(owner.state).set(import_id, { import_id, ...kept, ...fields });
    try {
      await sleep(PROCESSING_MS * pace, undefined, { ref: false });
      const bytes = await readFile(uploads.fileOf(kept.upload_id));
      if (createHash('sha256').update(bytes).digest('hex') !== kept.sha256) {
        throw new ImportFault('sha256_mismatch');
      }
      const found = await READERS[kept.format]!(bytes);
      const { source } = found;
      // A session that was taken up again holds the ids of others, too.
      const original_session_id = kept.original_session_id ?? found.original_session_id;
      const earlier = importsOf(owner).get(keyOf(source, original_session_id));
      if (earlier) throw new ImportFault('already_imported', { sessionId: earlier });
      const added = addSession(found, kept.project_id, owner);
      endWork(owner.state.sessions.get(added.session_id)!);
      change({ status: 'succeeded', source, original_session_id, ...added });
    } catch (error) {
      change({ status: 'failed', error: failureOf(error) });
    } finally {
      // What somebody wrote elsewhere lies here once, in the chat.
      await uploads.remove(kept.upload_id);
    }
  }

  /** Nobody works here on what was under way in the other place. */
  function endWork(log: SessionLog): void {
    for (const call of toolCalls(log.events).values()) {
      if (isRunning(call)) agent.stopSubagent(log, call.tool_call_id);
    }
    for (const { approval_id } of openApprovals(log.events)) {
      const answer = { approval_id, decision: 'deny', answered_by: 'system' };
      log.append('status', { status: 'approval_resolved', ...answer });
    }
    const open = openTurn(log.events);
    if (open) log.append('status', { status: 'turn_stopped', turn: open.turn });
  }

  function importOf(params: Params, { state, user }: Owner): KeptImport {
    const kept = sessionImports(state).get(requireText(params, 'import_id'));
    if (kept?.user_id !== user.user_id) throw new ServiceError('NOT_FOUND');
    return kept;
  }

  return {
    'session.CreateSessionImport'(params, context): SessionImport {
      const { state, user, origin } = context;
      const format = requireText(params, 'format');
      const byte_size = readSize(params, 'byte_size') ?? 0;
      const sha256 = requireText(params, 'sha256');
      const original_session_id = readText(params, 'original_session_id');
      const project_id = readText(params, 'project_id');
      if (!Object.hasOwn(READERS, format)) throw refusal('unsupported_format');
      if (byte_size > MAX_BYTES) throw refusal('too_large');
      if (byte_size === 0) throw invalid('byte_size');
      if (!/^[0-9a-f]{64}$/.test(sha256)) throw invalid('sha256');
      if (project_id !== undefined) machineOfFolder(projectOf(params, context), context);
      const earlier = importsOf(context).get(keyOf('claude_code', original_session_id));
      if (earlier) throw refusal('already_imported', earlier);
      if (countOfToday(context) >= state.settings.importsPerDay) {
        throw new ServiceError('LIMIT_EXCEEDED');
      }

      const file = { name: `import.${format}`, content_type: 'application/octet-stream' };
      const upload_id = uploads.expect({ ...file, size: byte_size });
      const import_id = `imp_${randomUUID()}`;
      sessionImports(state).set(import_id, {
        import_id,
        upload_id,
        format,
        sha256,
        original_session_id,
        project_id,
        user_id: user.user_id,
        status: 'pending_upload',
        created_at: new Date(state.now()).toISOString(),
      });
      const upload_url = uploads.addressOf(origin, upload_id);
      return { import_id, status: 'pending_upload', upload_url };
    },

    /** Once is enough: later calls tell how far it is. */
    'session.CommitSessionImport'(params, context): SessionImport {
      const kept = importOf(params, context);
      if (kept.status !== 'pending_upload') return shownImport(kept);
      if (!existsSync(uploads.fileOf(kept.upload_id))) throw refusal('not_uploaded');
      const processing = { ...kept, status: 'processing' };
      sessionImports(context.state).set(kept.import_id, processing);
      void process(processing, { state: context.state, user: context.user });
      return shownImport(processing);
    },

    'session.GetSessionImport': (params, context) => shownImport(importOf(params, context)),

    'session.LookupSessionImports'(params, context): LookupSessionImportsResponse {
      const origin = requireText(params, 'origin');
      const ids = params.original_session_ids;
      if (!Array.isArray(ids) || ids.length > MAX_LOOKED_UP) throw invalid('original_session_ids');
      const known = importsOf(context);
      return {
        items: ids.flatMap((id) => {
          const session_id = known.get(keyOf(origin, String(id)));
          return session_id ? [{ original_session_id: String(id), session_id }] : [];
        }),
      };
    },

    'session.ListImportOrigins'(_params, context): ListImportOriginsResponse {
      const daily_limit = context.state.settings.importsPerDay;
      return { daily_limit, remaining_today: Math.max(0, daily_limit - countOfToday(context)) };
    },
  } satisfies OperationHandlers;
}

/** The chat begins now, so that it is the first in the lists. What was said keeps its times. */
function addSession(
  { title, harness = 'claude_code', events }: ImportedSession,
  project_id: string | undefined,
  owner: Owner,
): { session_id: string; message_count: number } {
  const project = owner.state.projects.get(project_id ?? '');
  const { session_id } = newSession(
    owner,
    {
      ...placeOf({ project_id }, owner),
      ...execSiteOf(owner, project && machineOfFolder(project, owner)),
      harness,
      permission_mode: 'ask',
      run_location: 'cloud',
      title: firstLine(title || firstMessage(events), 80),
      title_pending: false,
    },
    events,
  );
  const message_count = events.filter(({ type }) => type === 'message').length;
  return { session_id, message_count };
}

function firstMessage(events: ImportedSession['events']): string {
  return (
    events.map((event) => ({ ...event, session_id: '' })).find(isUserMessage)?.payload.text ?? ''
  );
}

/** The chats that the user's imports have made and that are still there, by where they came from. */
function importsOf({ state, user }: Owner): Map<string, string> {
  const chats = new Map<string, string>();
  for (const { user_id, source, original_session_id, session_id = '' } of sessionImports(
    state,
  ).values()) {
    const isThere = (state.sessions.get(session_id)?.session.state ?? 'deleted') !== 'deleted';
    if (user_id === user.user_id && isThere && original_session_id !== undefined) {
      chats.set(keyOf(source, original_session_id), session_id);
    }
  }
  return chats;
}

function keyOf(source = '', originalId = ''): string {
  return `${source}/${originalId}`;
}

/** What has failed isn't counted. */
function countOfToday({ state, user }: Owner): number {
  const today = new Date(state.now()).toISOString().slice(0, 10);
  return [...sessionImports(state).values()].filter(
    ({ user_id, status, created_at }) =>
      user_id === user.user_id && status !== 'failed' && created_at.startsWith(today),
  ).length;
}

function refusal(reason: SessionImportErrorReason, session_id?: string): ServiceError {
  return new ServiceError('CONFLICT', undefined, { reason, ...(session_id && { session_id }) });
}

function failureOf(error: unknown): SessionImport['error'] {
  if (error instanceof ImportFault) {
    const { reason, sessionId } = error;
    return { details: { reason, ...(sessionId && { session_id: sessionId }) } };
  }
  // The project may be gone by now.
  return { message: error instanceof ServiceError ? error.message : 'The session can’t be read' };
}

function shownImport({
  import_id,
  status,
  session_id,
  message_count,
  error,
}: KeptImport): SessionImport {
  return { import_id, status, session_id, message_count, error };
}
