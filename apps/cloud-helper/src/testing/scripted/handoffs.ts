/*
 * Plays a chat's move as a timed row of events. A start request reads the chat's title for a code,
 * then refuses, reports a failure at once, or records the move and answers while a scene carries
 * on. The scene confirms the move, counts files up, and ends in failure or in a changed session.
 * Every change of status passes through `report`, so the stored moves and the emitted events
 * agree.
 */
import { randomUUID } from 'node:crypto';
import type { PermissionMode } from '@qd/contracts/config.ts';
import { HelperFailure, requireText } from '../../failure.ts';
import type { Methods } from '../../protocol.ts';
import { hereFields } from './localRuns.ts';
import { codeIn, type Pause, type Stage } from './stage.ts';

interface Handoff {
  handoffId: string;
  sessionId: string;
  toSide: 'local' | 'cloud';
  status: 'syncing' | 'resumed' | 'failed';
  error?: string;
}

/** These show only while the files are on their way. The others refuse the move at once. */
const LATE_CODES: ReadonlySet<string> = new Set([
  ...['FILES_NOT_SYNCED', 'SYNC_FAILED', 'PROJECT_TOO_LARGE', 'PACKAGE_TOO_LARGE'],
]);

/**
 * Should divide evenly by `STEPS`, or the progress shows fractions of files: 48 / 6 gives 8, 16
 * and so on up to 48.
 */
const FILES = 48;
const STEPS = 6;

/**
 * Moves of chats between this computer and the cloud. No file moves with them. A word in the chat's
 * title has one fail, such as `#move-open_conflicts`, `#move-early` before the answer to its request,
 * or `#move-never`, which doesn't end.
 */
export function scriptHandoffs({ api, emit, ask, changeSession, play }: Stage): Methods {
  // Keyed by session, so a new move replaces the session's earlier one.
  const handoffs = new Map<string, Handoff>();

  function report(handoff: Handoff): void {
    handoffs.set(handoff.sessionId, handoff);
    emit('handoff.event', { kind: 'updated', handoff });
  }

  async function copyFiles({ sessionId, toSide }: Handoff, pause: Pause): Promise<void> {
    const transfer = { session_id: sessionId, direction: toSide === 'cloud' ? 'push' : 'pull' };
    for (let step = 1; step <= STEPS; step += 1) {
      await pause(500);
      const files = { files_done: (FILES * step) / STEPS, files_total: FILES };
      emit('sync.event', { kind: 'progress', ...transfer, ...files });
    }
    emit('sync.event', { kind: 'done', ...transfer, conflicts: 0 });
  }

  return {
    'handoff.status': () => ({ handoffs: [...handoffs.values()] }),

    async 'handoff.start'(params) {
      const sessionId = requireText(params, 'session_id');
      const toSide = params?.to_side === 'local' ? 'local' : 'cloud';
      const { title } = await api.call('session.GetSession', { session_id: sessionId });
      const code = codeIn(title, 'move');
      // `early` isn't late either, so its branch must come before the throw below.
      // `OPEN_CONFLICTS`, for example, reaches the throw, and nothing is recorded.
      const isLate = code === undefined || code === 'never' || LATE_CODES.has(code);
      const begun: Handoff = {
        ...{ handoffId: `pending:${randomUUID()}`, sessionId, toSide, status: 'syncing' },
      };
      if (code === 'early') {
        report({ ...begun, status: 'failed', error: 'SYNC_FAILED' });
        return {};
      }
      if (!isLate) throw new HelperFailure(code, '按剧本没有移动');

      report(begun);
      play(async (pause) => {
        await pause(300);
        // The id changes its prefix but keeps its UUID. The stored entry is replaced rather than
        // doubled, as the session is its key.
        const confirmed = { ...begun, handoffId: begun.handoffId.replace('pending:', 'ho_') };
        report(confirmed);
        // Leaves the move stored as `syncing`.
        if (code === 'never') return;
        await copyFiles(confirmed, pause);
        if (code !== undefined) return report({ ...confirmed, status: 'failed', error: code });

        const mode = params?.local_permission_mode as PermissionMode | undefined;
        const there = { run_location: 'cloud', control_side: 'cloud' };
        const here = { ...(await hereFields(ask)), ...(mode && { local_permission_mode: mode }) };
        // Awaited before `resumed` is reported, so whoever reacts to that event finds the session
        // already changed.
        await changeSession(sessionId, toSide === 'local' ? here : there);
        report({ ...confirmed, status: 'resumed' });
      });
      return {};
    },
  };
}
