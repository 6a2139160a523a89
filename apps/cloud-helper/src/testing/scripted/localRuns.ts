import type { ClientMessage } from '@qd/contracts/messages.ts';
import type { Session } from '@qd/contracts/session.ts';
import { HelperFailure, requireText } from '../../failure.ts';
import type { Methods } from '../../protocol.ts';
import { codeIn, type Stage } from './stage.ts';

const BUSY_STATES: ReadonlySet<string> = new Set(['queued', 'starting', 'running', 'waiting']);

/**
 * Agents that seem to run on this computer: the service's own agent answers in their place.
 * `#start-harness_old` in the first message refuses the start, and `#deliver-harness_old` or
 * `#answer-harness_old` loses a message or an answer on its way.
 */
export function scriptLocalRuns({ api, emit, ask, changeSession, play }: Stage): Methods {
  async function deliver(sessionId: string, message: ClientMessage): Promise<void> {
    const lostAnswer = codeIn(message.text, 'answer');
    const reason = lostAnswer ?? codeIn(message.text, 'deliver');
    if (reason === undefined) {
      await api.call('session.SendMessage', { ...message, session_id: sessionId });
      return;
    }
    play(async (pause) => {
      await pause(500);
      const what = lostAnswer ? 'approval' : 'message';
      emit('local_run.event', { kind: 'delivery_failed', sessionId, reason, what });
      // The user sends another one, which arrives.
      do await pause(1_000);
      while (!isBusy(await api.call('session.GetSession', { session_id: sessionId })));
      emit('local_run.event', { kind: 'resumed', sessionId });
    });
  }

  return {
    async 'local_run.start'(params) {
      const session_id = requireText(params, 'session_id');
      const message = params?.initial_message as ClientMessage | undefined;
      const refusal = codeIn(message?.text, 'start');
      if (refusal !== undefined) throw new HelperFailure(refusal, '按剧本没有开始');
      await changeSession(session_id, await hereFields(ask));
      if (message) await deliver(session_id, message);
      return {};
    },

    async 'local_run.send'(params) {
      await deliver(requireText(params, 'session_id'), params?.message as ClientMessage);
      return {};
    },

    async 'local_run.stop'(params) {
      const session_id = requireText(params, 'session_id');
      await api.call('session.StopTurn', { session_id, scope: 'turn' });
      return {};
    },

    /** Told by the service, so that a new start of this program knows them, too. */
    async 'harness.running'() {
      const real = (await ask('harness.running')) as { sessions: object[] };
      const { control_device_id } = await hereFields(ask);
      const recent = { page: { limit: 200 } };
      const { sessions = [] } = await api.call('session.ListRecentSessions', recent);
      const here = sessions.filter(
        (session) =>
          session.control_side === 'local' && session.control_device_id === control_device_id,
      );
      return {
        sessions: [
          ...real.sessions,
          ...here.map((session) => ({ sessionId: session.session_id, busy: isBusy(session) })),
        ],
      };
    },
  };
}

/** The record of a session whose agent is on this computer. */
export async function hereFields(ask: Stage['ask']) {
  const { deviceId } = (await ask('devices.local')) as { deviceId: string | null };
  return {
    run_location: 'local',
    control_side: 'local',
    ...(deviceId !== null && { control_device_id: deviceId }),
  };
}

function isBusy({ state }: Session): boolean {
  return BUSY_STATES.has(state);
}
