import type { PersistedEvent } from '@qd/contracts/events.ts';
import type { Project } from '@qd/contracts/project.ts';
import type { ServerFrame } from '@qd/contracts/realtime.ts';
import type { Session } from '@qd/contracts/session.ts';
import type { Agent } from './agent/agent.ts';
import { addManyChats, type ManyChatsOptions } from './agent/seeds/manyChats.ts';
import { devices } from './devices.ts';
import type { Fault, Faults } from './faults.ts';
import type { Endpoint } from './http/endpoint.ts';
import type { MachineSockets } from './machines/machineSockets.ts';
import { notify, type News } from './notifications.ts';
import { ServiceError } from './operation.ts';
import { machineIdOf, removeMachine, type EndMachine } from './operations/machines.ts';
import { SAMPLE_USER } from './people.ts';
import type { ListenRequest, Previews } from './preview/index.ts';
import type { SocketServer } from './realtime/socketServer.ts';
import type { NewsExtent, SessionLog } from './sessionLog.ts';
import { USUAL_SETTINGS, type Settings } from './settings.ts';
import type { SignIns } from './signIn/signIns.ts';
import type { ServiceState } from './state.ts';

export interface SwitchesOptions {
  state: ServiceState;
  signIns: SignIns;
  faults: Faults;
  sockets: SocketServer;
  agent: Agent;
  previews: Previews;
  machines: MachineSockets;
  endMachine: EndMachine;
}

/** Lets tests bring about what rarely happens by itself. Each switch takes one record. */
export function createSwitches(options: SwitchesOptions) {
  const { state, signIns, faults, sockets, agent, previews, machines, endMachine } = options;

  function logOf(sessionId: string): SessionLog {
    const log = state.sessions.get(sessionId);
    if (!log) throw new ServiceError('NOT_FOUND');
    return log;
  }

  return {
    /** Spoils the next answers of an operation or of the gateway. */
    fail: (fault: Fault) => faults.add(fault),
    /** Changes how the service behaves until `reset`. */
    set(settings: Partial<Settings>): void {
      const unknown = Object.keys(settings).find((name) => !Object.hasOwn(USUAL_SETTINGS, name));
      if (unknown) throw new ServiceError('INVALID_ARGUMENT', undefined, { setting: unknown });
      Object.assign(state.settings, settings);
    },
    reset(): void {
      Object.assign(state.settings, USUAL_SETTINGS);
      faults.clear();
    },

    /** Replaces a record of a table, such as `environments`, or removes it. */
    put({ table, id, row }: { table: string; id: string; row: unknown }): void {
      if (row === null) state.table(table).delete(id);
      else state.table(table).set(id, row);
    },
    /** Makes the account of the first project a very large one. */
    addManyChats: (options?: ManyChatsOptions) => addManyChats(state, options),
    /** Tells the sample user, or another one, whatever the record says. */
    notify: (news: Partial<News> & Pick<News, 'kind'>) =>
      notify(state, { user_id: SAMPLE_USER.user_id, ...news }),
    /** Somebody runs a server of the project by themselves: it can be looked at like the agents’. */
    listen: (server: ListenRequest) => previews.listen(server),
    /** The user pays for a plan: messages that waited for one are answered. */
    openPlanGate(): void {
      state.settings.planMissing = false;
      agent.openPlanGate();
    },

    /** Every token handed out so far is refused; refreshing still works. */
    expireTokens: ({ user_id }: { user_id?: string } = {}) => signIns.expireTokens(user_id),
    /** As if the user had removed the device on another one. */
    revokeDevice({ client_device_id }: { client_device_id: string }): void {
      for (const device of devices(state).values()) {
        if (device.client_device_id !== client_device_id) continue;
        removeMachine(state, machineIdOf(device), endMachine);
      }
    },

    closeSockets({ code = 1012, reason = '' }: { code?: number; reason?: string } = {}): void {
      for (const { socket } of sockets.connections) socket.close(code, reason);
    },
    /** Breaks the connections without a word. */
    cutSockets(): void {
      for (const { socket } of sockets.connections) socket.terminate();
    },
    /** The connections of now carry nothing more, but stay open. New ones work. */
    silenceSockets(): void {
      for (const connection of sockets.connections) connection.isSilent = true;
    },
    /** Breaks the connections of all machines without a word. */
    cutMachines: () => machines.cut(),
    /** Sends a frame of any form to every client. */
    push({ frame }: { frame: ServerFrame }): void {
      for (const connection of sockets.connections) sockets.send(connection, frame);
    },
    /** Sends stored events once more to the clients that follow the session. */
    replay({ session_id, since_seq = 0 }: { session_id: string; since_seq?: number }): void {
      const { events } = logOf(session_id);
      for (const { client } of sockets.connections) {
        if (client.follows(session_id)) client.replay(events, since_seq);
      }
    },

    /** Stores an event that no agent produced. */
    append({ session_id, type, payload, fields }: AppendRequest): PersistedEvent {
      return logOf(session_id).append(type, payload, fields);
    },
    updateSession({ session_id, fields, extent }: UpdateRequest): void {
      logOf(session_id).update(fields, extent);
    },
    updateProject({ project_id, fields }: { project_id: string; fields: Partial<Project> }): void {
      const project = state.projects.get(project_id);
      if (!project) throw new ServiceError('NOT_FOUND');
      state.projects.set(project_id, { ...project, ...fields });
    },
    /** The next event leaves a hole before it. */
    skipSeq: ({ session_id }: { session_id: string }) => logOf(session_id).skipSeq(),
  };
}

export type Switches = ReturnType<typeof createSwitches>;

interface AppendRequest {
  session_id: string;
  type: string;
  payload: object;
  fields?: Partial<PersistedEvent>;
}

interface UpdateRequest {
  session_id: string;
  fields: Partial<Session>;
  extent?: NewsExtent;
}

const PREFIX = '/dev/v1/switches/';

/** The same switches for tests in another process: POST the record to the switch's name. */
export function createSwitchboard(switches: Switches): Endpoint {
  return async (request, { pathname }) => {
    const name = pathname.slice(PREFIX.length);
    if (!pathname.startsWith(PREFIX) || request.method !== 'POST') return undefined;
    if (!Object.hasOwn(switches, name)) return undefined;

    const text = await request.text();
    const flip = switches[name as keyof Switches] as (argument?: unknown) => unknown;
    const answer = await flip(text === '' ? undefined : JSON.parse(text));
    return Response.json(answer ?? {});
  };
}
