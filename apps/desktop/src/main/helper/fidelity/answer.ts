/*
 * Picks a canned answer for a request by its method name. Most answers are constants; the rest are
 * built from the request's parameters, the agent mode, the clock and the memory handed in with the
 * request. The one thing written here is `started`, to which `local_exec.start` adds its session;
 * changes of `states` and `running` have to be made before the call.
 */
import type { HelperParams } from '../../localServices.ts';
import {
  fidelityDetect,
  fidelityExecSession,
  fidelityImportList,
  fidelityPrepare,
} from './records.ts';

export interface LinkState {
  state: string;
  reason: string | null;
}

/** What has happened since the fake was started. */
export interface FidelityMemory {
  started: Set<string>;
  /** Of the sessions that aren't connected. */
  states: Map<string, LinkState>;
  /** The sessions that are said to be busy here. */
  running: readonly string[];
}

/**
 * Built by spreading the memory, so `started` and `states` are the caller's own collections, but
 * `running` is whichever array the memory held at that moment.
 */
export interface FidelityRequest extends FidelityMemory {
  method: string;
  params: HelperParams;
  harnessMode: string | null;
}

export type FidelityAnswer = { result: unknown } | { error: { code: string; message: string } };

const NO_SESSION: FidelityAnswer = {
  error: { code: 'INVALID_ARGUMENT', message: 'session_id 应为字符串' },
};

export function fidelityAnswer(request: FidelityRequest): FidelityAnswer {
  const { method, params, harnessMode, started, states, running } = request;
  // A missing id and one that isn't a string both become empty, so one falsy check refuses them
  // along with an empty id.
  const session = typeof params.session_id === 'string' ? params.session_id : '';
  switch (method) {
    case 'helper.init':
      return { result: { version: '0.1.0-fidelity' } };
    case 'auth.set':
    case 'auth.clear':
    case 'helper.ping':
      return { result: null };
    case 'harness.detect':
      return { result: fidelityDetect(harnessMode) };
    case 'harness.running':
      return { result: { sessions: running.map((sessionId) => ({ sessionId, busy: true })) } };
    case 'handoff.status':
      return { result: { handoffs: [] } };
    case 'devices.local':
      return { result: { name: 'MacBook Pro', platform: 'macos', deviceId: 'dev_mac' } };
    case 'sync.status':
      return { result: { device_id: 'dev_mac', folders: [] } };
    case 'local_run.status':
      return { result: { active: null, pending: 0, reclaimed: 0, forwarding: 'connected' } };
    case 'local_exec.start':
      if (!session) return NO_SESSION;
      started.add(session);
      return { result: fidelityExecSession(session) };
    case 'local_exec.prepare':
      // `granted` turns true once the session is in `started`, so the same question gets another
      // answer after a start.
      return session ? { result: fidelityPrepare(session, started.has(session)) } : NO_SESSION;
    case 'local_exec.confirm_answer':
    case 'local_exec.revoke':
      return { result: {} };
    case 'local_exec.status': {
      // A session without an entry in `states` passes undefined, which makes the default of
      // `fidelityExecSession` apply: connected, no reason.
      const sessions = [...started].map((id) => fidelityExecSession(id, states.get(id)));
      return { result: { sessions } };
    }
    case 'local_exec.cancel': {
      // Two matches the `background: 2` that each session's record shows. Only a literal true
      // counts.
      const background_killed = params.kill_background === true ? 2 : 0;
      return { result: { cancelled: 0, background_killed } };
    }
    case 'local_exec.reconnect':
      // Stays at zero even if links come back; the state events sent after the answer tell of
      // those.
      return { result: { kicked: 0, started: 0 } };
    case 'session_import.list': {
      // Whatever isn't `codex`, a missing source included, lists the sessions of `claude_code`.
      const source = params.source === 'codex' ? 'codex' : 'claude_code';
      return { result: fidelityImportList(Date.now(), source) };
    }
    default:
      return { error: { code: 'UNSUPPORTED', message: `截图对照的假 helper 没有实现 ${method}` } };
  }
}
