import type { Session } from '@qd/contracts/session.ts';
import { startAgent } from '../agent/index.ts';
import { createMachineLinks } from '../machines/machineLinks.ts';
import type { Params } from '../operation.ts';
import { ensureWorkspace, SAMPLE_USER } from '../people.ts';
import type { Delivery, SessionLog } from '../sessionLog.ts';
import { createState, type ServiceState } from '../state.ts';
import { createFakeClock } from './fakeClock.ts';

export interface AgentBenchOptions {
  state?: ServiceState;
  /** 1 for pauses, which pass by the bench's clock. */
  pace?: number;
}

/** An agent without pauses and a way to call its operations, without a server. */
export function createAgentBench({ state, pace = 0 }: AgentBenchOptions = {}) {
  const clock = createFakeClock(Date.parse('2026-03-02T08:00:00.000Z'));
  const ownState = state ?? createState({ now: clock.now });
  const { user_id } = SAMPLE_USER;
  ownState.users.set(user_id, SAMPLE_USER);
  const { workspace_id } = ensureWorkspace(ownState, SAMPLE_USER);
  const logged: string[] = [];
  const uploads = { keep: async () => 'upload' };
  const links = createMachineLinks({
    state: ownState,
    uploads,
    onOpen: (session) => player.agent.meetMachine(session),
  });
  const player = startAgent({
    state: ownState,
    pace,
    links,
    sleep: clock.sleep,
    uploads,
    log: (line) => logged.push(line),
  });

  function call(id: keyof typeof player.handlers, params: Params): any {
    const context = {
      state: ownState,
      user: SAMPLE_USER,
      language: 'en' as const,
      origin: 'http://localhost',
    };
    return player.handlers[id](params, context);
  }

  function addSession(fields: Partial<Session> = {}): SessionLog {
    const session_id = fields.session_id ?? 's1';
    return ownState.addSession({
      session_id,
      workspace_id,
      state: 'idle',
      standalone: true,
      title: 'Session',
      control_epoch: 1,
      ...fields,
    });
  }

  return { ...player, state: ownState, clock, links, logged, call, addSession };
}

/** Resolves when the session has told something that fits, now or later. */
export function heard(log: SessionLog, fits: (delivery: Delivery) => unknown): Promise<void> {
  return new Promise((resolve) => {
    const unsubscribe = log.subscribe((delivery) => {
      if (!fits(delivery)) return;
      unsubscribe();
      resolve();
    });
  });
}
