import type { PersistedEvent } from '@qd/contracts/events.ts';
import type { ApiClient } from '@qd/core/api/client.ts';
import type { MessagePayload } from '@qd/core/domain/events/sessionEvent.ts';
import { isAutoResumeMessage } from '@qd/core/domain/notices/autoResume.ts';
import { isRecord } from '@qd/core/json.ts';
import type { AppStores } from '@qd/core/stores/index.ts';
import { joinUndos } from '@qd/core/undos.ts';
import type { ShellSessionsReader } from './sessionLists.ts';
import type { ProjectsPort } from './useProjects.ts';

/** What the shell needs of the sidebar, which knows what the user has seen. */
export interface SidebarSyncPort extends ProjectsPort {
  /** Up to which event the user has seen each session. A fraction: marked as unread by hand. */
  data: ProjectsPort['data'] & { getState: () => { seen: ReadonlyMap<string, number> } };
  markSeen: (sessionId: string, seq: number) => void;
  chats: ShellSessionsReader;
  /** Loads what has changed. */
  delta: () => Promise<void>;
}

export interface SeenMarksOptions {
  call: ApiClient['call'];
  stores: Pick<AppStores, 'sessions' | 'sidebar'>;
  sync: {
    data: { getState: () => { seen: ReadonlyMap<string, number> } };
    markSeen: SidebarSyncPort['markSeen'];
  };
}

const QUIET_STATUSES: readonly unknown[] = [
  'local_exec_reconnected',
  'harness_ready',
  'flushed',
  'queue_changed',
  'plan_gate',
  'session_regrouped',
];
const QUIET_ERRORS: readonly unknown[] = [
  'plugin_skipped',
  'github_no_repo_access',
  'runner_upgrading',
];

/**
 * Looks into sessions that count as unread, and moves the user's mark past events that there is
 * nothing to read in. Returns the end.
 */
export function advanceSeenMarks({ call, stores, sync }: SeenMarksOptions): () => void {
  const { sessions, sidebar } = stores;
  /** The last event of each session at the time when it was looked into. */
  const checked = new Map<string, number>();

  function check(): void {
    const { byId } = sessions.getState();
    for (const id of Object.keys(sidebar.getState().unreadBySession)) {
      const lastSeq = byId.get(id)?.last_seq;
      const seen = seenMark(id);
      if (lastSeq === undefined || checked.get(id) === lastSeq || seen === undefined) continue;
      checked.set(id, lastSeq);
      advance(id, seen).catch(() => {
        if (checked.get(id) === lastSeq) checked.delete(id);
      });
    }
  }

  async function advance(session_id: string, seen: number): Promise<void> {
    const { messages } = await call('messaging.FetchMessages', {
      session_id,
      since_seq: seen,
      limit: 50,
    });
    let mark = seen;
    for (const event of messages.toSorted((a, b) => a.seq - b.seq)) {
      if (event.seq <= mark) continue;
      if (!isQuiet(event)) break;
      mark = event.seq;
    }
    if (mark > seen && seenMark(session_id) === seen) sync.markSeen(session_id, mark);
  }

  function seenMark(sessionId: string): number | undefined {
    const seen = sync.data.getState().seen.get(sessionId);
    return Number.isInteger(seen) ? seen : undefined;
  }

  const stop = joinUndos([sessions.subscribe(check), sidebar.subscribe(check)]);
  check();
  return () => {
    stop();
  };
}

/** Whether there is nothing in it for the user to read. */
function isQuiet({ type, payload }: PersistedEvent): boolean {
  if (!isRecord(payload)) return false;
  switch (type) {
    case 'message':
      return payload.role === 'user' && isAutoResumeMessage(payload as MessagePayload);
    case 'status':
      return QUIET_STATUSES.includes(payload.status);
    case 'error':
      return QUIET_ERRORS.includes(payload.code);
    default:
      return false;
  }
}
