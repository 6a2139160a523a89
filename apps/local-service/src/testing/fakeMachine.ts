import type {
  MachineCall,
  MachineResult,
  MachineServiceFrame,
} from '@qd/contracts/machineSocket.ts';
import type { createMachineLinks } from '../machines/machineLinks.ts';
import { machines } from '../operations/machines.ts';
import { subscriptions } from '../operations/workspace.ts';
import { ensureWorkspace, SAMPLE_USER } from '../people.ts';
import type { ServiceState } from '../state.ts';

export type Answer = Pick<MachineResult, 'status'> & Partial<MachineResult>;

export interface FakeMachineOptions {
  state: ServiceState;
  links: ReturnType<typeof createMachineLinks>;
  /** What comes of a call. Undefined: it goes on until the test says how it ended. */
  answer: (call: MachineCall) => Answer | undefined;
}

/** A machine of the sample user, without a socket. */
export function createFakeMachine({ state, links, answer }: FakeMachineOptions) {
  const { workspace_id } = ensureWorkspace(state, SAMPLE_USER);
  subscriptions(state).set(workspace_id, { plus: { state: 'active', runnable: true } });
  machines(state).set('m1', {
    ...{ machine_id: 'm1', workspace_id, kind: 'desktop', name: 'Laptop', status: 'offline' },
  });
  const heard: MachineServiceFrame[] = [];
  const connection = { machineId: 'm1', user: SAMPLE_USER, send: hear, close() {} };

  function hear(frame: MachineServiceFrame): void {
    heard.push(frame);
    if (frame.type !== 'call') return;
    const found = answer(frame.data);
    if (found) finish(frame.data.call_id, found);
  }

  function finish(call_id: string, result: Answer): void {
    links.receive(connection, { type: 'result', data: { call_id, duration_ms: 1, ...result } });
  }

  return {
    /** What the service has said, in order. */
    heard,
    calls: () => heard.flatMap((frame) => (frame.type === 'call' ? [frame.data] : [])),
    finish,
    receive: (frame: Parameters<typeof links.receive>[1]) => links.receive(connection, frame),
    /** Connects, and works for these sessions. */
    connect(...sessions: string[]): void {
      links.connect(connection);
      for (const session_id of sessions) {
        links.receive(connection, { type: 'link_open', data: { session_id, roots: ['/work'] } });
      }
    },
    disconnect: () => links.disconnect(connection),
  };
}
