import { mkdir } from 'node:fs/promises';
import path from 'node:path';
import type { MachineCall, MachineServiceFrame } from '@qd/contracts/machineSocket.ts';
import { HelperFailure, requireText } from '../failure.ts';
import type { Emit, Methods } from '../protocol.ts';
import type { ServiceSocket } from '../serviceSocket.ts';
import { stillAllowed } from './allowedSecrets.ts';
import { commandEnv } from './environment.ts';
import { realFolder } from './folders.ts';
import { createGuard, type Places } from './guard.ts';
import { createLink, type Link } from './link.ts';
import {
  createPreparation,
  type LinkRefusal,
  type PreparationOptions,
  type SessionProject,
} from './preparation.ts';
import { createQuestions } from './questions.ts';
import { watchSensitivePlaces } from './sensitivePlaces.ts';
import { denied, failed } from './toolFailure.ts';

export interface ExecutionOptions extends PreparationOptions {
  emit: Emit;
  socket: Pick<ServiceSocket, 'send' | 'wake'>;
}

/** The sessions whose tools run on this computer, for one signed-in user. */
export interface Execution {
  methods: Methods;
  /** The connection stands: every session's link opens on it. */
  connected: () => void;
  lost: (reason: string) => void;
  onFrame: (frame: MachineServiceFrame) => void;
  /** Policy or folders have changed: links stop, start or move with them. */
  refresh: () => void;
  /** Ends every command. */
  close: (reason: string) => void;
}

const RESTART_DELAY_MS = 2_000;
/** Of all links together: the host takes no answer of more than 4 MiB. */
const MAX_LISTED_REQUESTS = 1_500;
/** What a link lacks until the user gives it. Null: they want it back, and it couldn't start yet. */
const REFUSALS: ReadonlySet<string | null> = new Set<LinkRefusal | 'folder_missing' | null>([
  'exec_disabled',
  'outside_scope',
  'folder_missing',
  null,
]);
/** The session works here no longer. When it does again, as after the archive, its link begins anew. */
const GONE_REASONS: ReadonlySet<string> = new Set(['session_gone', 'exec_site_changed']);

/**
 * What the user has disconnected stays so, also over restarts, until they bring back that very session.
 * Pages ask for links by themselves, so none of their other requests counts for that.
 */
export function createExecution(options: ExecutionOptions): Execution {
  const { config, file, api, emit, socket } = options;
  const { home, dataDir: ownData } = config;
  const sensitivePlaces = watchSensitivePlaces({ home, appData: path.dirname(ownData) });
  const preparation = createPreparation(options);
  const questions = createQuestions(emit);
  const links = new Map<string, Link>();
  const ended = new Set(file.record.ended);
  let lastBackground = 0;

  for (const [sessionId, projectId] of Object.entries(file.record.links)) {
    const link = newLink(sessionId, projectId);
    links.set(sessionId, link);
    if (!placesFor(link)) link.become('stopped', refusalOf(link));
  }

  function newLink(sessionId: string, projectId: SessionProject): Link {
    return createLink({ sessionId, projectId, emit, onBackground: reportBackground });
  }

  /** Every link passes here before it opens and before each call. Undefined: it may work nowhere. */
  function placesFor({ sessionId, projectId }: Link): Places | undefined {
    return ended.has(sessionId) ? undefined : preparation.placesNow(sessionId, projectId);
  }

  /** Why `placesFor` gives none. */
  function refusalOf({ sessionId }: Link): string {
    return ended.has(sessionId) ? 'revoked' : preparation.refusal();
  }

  function reportBackground(): void {
    const processes = [...links.values()].reduce((sum, link) => sum + link.background, 0);
    if (processes === lastBackground) return;
    lastBackground = processes;
    socket.send({ type: 'background', data: { processes } });
  }

  /** Opens the link, or tells the service its new folders. */
  function open(link: Link): void {
    const { sessionId: session_id, state } = link;
    const places = placesFor(link);
    if (!places) return stop(link, refusalOf(link));
    const isSent = socket.send({
      type: 'link_open',
      data: { session_id, roots: [...places.roots] },
    });
    if (!isSent) link.become('offline', 'network');
    else if (state !== 'connected') link.become('connecting');
  }

  function stop(link: Link, reason: string): void {
    link.end('interrupted');
    link.killBackground();
    if (link.state !== 'stopped') {
      socket.send({ type: 'link_close', data: { session_id: link.sessionId, reason } });
    }
    link.become('stopped', reason);
  }

  /** Links outlive this program: the page wouldn't open them again after it was killed. */
  function remember(those: readonly Pick<Link, 'sessionId' | 'projectId'>[]): Promise<void> {
    const added = Object.fromEntries(those.map((link) => [link.sessionId, link.projectId]));
    return file.change(({ links: known }) => ({ links: { ...known, ...added } }));
  }

  function forget(sessionId: string): Promise<void> {
    return file.change(({ links: { [sessionId]: _gone, ...others } }) => ({ links: others }));
  }

  const keepEnded = () => file.change(() => ({ ended: [...ended] }));

  function refresh(): void {
    for (const link of links.values()) {
      if (link.state !== 'stopped' || REFUSALS.has(link.reason)) open(link);
    }
  }

  async function contextOf(link: Link, { secrets = {} }: MachineCall, signal: AbortSignal) {
    const { sessionId, state } = link;
    const places = placesFor(link);
    if (!places || state !== 'connected') {
      throw denied('not_linked', 'The user has ended the work on this computer.');
    }
    const [root = ''] = places.roots;
    if ((await realFolder(root)) !== root) {
      // The user is asked for another one before the next call.
      stop(link, 'folder_missing');
      throw failed('folder_missing', `The folder ${root} is no longer there.`);
    }
    let hasWaited = false;
    return {
      guard: createGuard({
        places,
        sensitive: await sensitivePlaces(),
        mode: file.record.policy.sensitive_paths_mode,
        home,
        ownData,
        ask(place) {
          hasWaited = true;
          return questions.ask({ sessionId, path: place }, signal);
        },
      }),
      env: async () =>
        commandEnv({
          own: process.env,
          secrets: hasWaited ? await stillAllowed(secrets, { sessionId, api, file }) : secrets,
          overrides: file.record.policy.env_overrides,
        }),
    };
  }

  function run(call: MachineCall): void {
    const link = links.get(call.session_id);
    if (link) {
      link.run(call, (signal) => contextOf(link, call, signal), socket.send).catch(report);
      return;
    }
    const error = { code: 'not_linked', message: 'This session has no link to this computer.' };
    const data = { call_id: call.call_id, status: 'denied', error, duration_ms: 0 } as const;
    socket.send({ type: 'result', data });
  }

  /** The service has ended it. */
  function linkClosed(link: Link, reason: string): void {
    if (link.state === 'stopped') return;
    if (reason === 'server_restart') {
      link.become('offline', reason);
      setTimeout(() => link.state === 'offline' && open(link), RESTART_DELAY_MS).unref();
      return;
    }
    const hasWorked = link.state === 'connected';
    link.become('stopped', reason);
    stop(link, reason);
    forget(link.sessionId).catch(report);
    if (GONE_REASONS.has(reason)) links.delete(link.sessionId);
    // The chat was moved, and may go on here in the folder of its new project.
    if (reason === 'exec_site_changed' && hasWorked) start(link.sessionId).catch(() => {});
  }

  async function start(sessionId: string) {
    const projectId = await preparation.requireReady(sessionId);
    if (projectId === null) {
      await mkdir(preparation.chatFolder(sessionId), { recursive: true });
    }
    await remember([{ sessionId, projectId }]);
    // Looked up last: the user may have ended it while this was found out.
    if (ended.has(sessionId)) {
      throw new HelperFailure('LOCAL_EXEC_ENDED', '你断开了这个任务在这台电脑上的执行');
    }
    let link = links.get(sessionId);
    if (link?.projectId !== projectId) {
      // What still runs belongs to the folder of another project.
      if (link) stop(link, 'replaced');
      link = undefined;
    }
    link ??= newLink(sessionId, projectId);
    links.set(sessionId, link);
    open(link);
    return viewOf(link);
  }

  /** The user wants the session's tools here again. */
  async function bringBack(sessionId: string) {
    const link = links.get(sessionId);
    if (ended.delete(sessionId)) {
      link?.become('stopped');
      await keepEnded();
    }
    socket.wake();
    if (!link || link.state === 'stopped') return start(sessionId);
    open(link);
    return viewOf(link);
  }

  function viewOf(link: Link) {
    return { ...link.view(), scope: file.record.policy.exec_scope };
  }

  /** All links, with what they do now and did last. */
  function listLinks() {
    const views = [...links.values()].map(viewOf);
    const starts = views.flatMap(({ requests }) => requests.map(({ started_at }) => started_at));
    const since = starts.toSorted((a, b) => b - a)[MAX_LISTED_REQUESTS] ?? 0;
    return views.map((view) => ({
      ...view,
      requests: view.requests.filter(
        ({ status, started_at }) => status === 'running' || started_at > since,
      ),
    }));
  }

  const methods: Methods = {
    /** The sessions that the end of this program would cut off. */
    'harness.running': () => ({
      sessions: [...links.values()]
        .filter(({ running, background }) => running + background > 0)
        .map(({ sessionId }) => ({ sessionId, busy: true })),
    }),

    async 'local_exec.prepare'(params) {
      const prepared = await preparation.prepare(requireText(params, 'session_id'));
      const { session_id, granted } = prepared;
      // The page starts what the user allows, unless it was started before: another may have taken it.
      return {
        ...prepared,
        granted: granted && links.has(session_id),
        ended: ended.has(session_id),
      };
    },
    'local_exec.start': (params) => start(requireText(params, 'session_id')),
    'local_exec.status': () => ({ sessions: listLinks() }),

    async 'local_exec.revoke'(params) {
      const link = links.get(requireText(params, 'session_id'));
      if (!link) return {};
      ended.add(link.sessionId);
      stop(link, 'revoked');
      await keepEnded();
      return {};
    },

    'local_exec.cancel'(params) {
      const link = links.get(requireText(params, 'session_id'));
      const { request_id, kill_background } = params ?? {};
      return {
        cancelled: link?.end('cancelled', (request_id as string | null) ?? undefined) ?? 0,
        background_killed: (kill_background === true && link?.killBackground()) || 0,
      };
    },

    /**
     * The user asks for one session, or without parameters for all that they haven't ended. The host
     * itself asks with an empty record, as after a sleep, and only for what waits.
     */
    async 'local_exec.reconnect'(params) {
      if (params?.session_id !== undefined) return bringBack(requireText(params, 'session_id'));
      const stopped = [...links.values()].filter(
        ({ state, reason }) => params === undefined && state === 'stopped' && reason !== 'revoked',
      );
      const waiting = [...links.values()].filter(
        ({ state }) => state === 'offline' || state === 'connecting',
      );
      await remember(stopped);
      socket.wake();
      for (const link of [...stopped, ...waiting]) open(link);
      return { kicked: waiting.length, started: stopped.length };
    },

    'local_exec.confirm_answer'(params) {
      if (questions.answer(requireText(params, 'id'), params?.allow === true)) return {};
      throw new HelperFailure('NOT_FOUND', '这个确认请求已过期或不存在');
    },
  };

  return {
    methods,
    connected() {
      lastBackground = 0;
      reportBackground();
      // The service may not have heard of it.
      for (const session_id of ended) {
        socket.send({ type: 'link_close', data: { session_id, reason: 'revoked' } });
      }
      refresh();
    },
    lost(reason) {
      // What runs goes on. Its results wait for the next connection.
      for (const link of links.values()) {
        if (link.state !== 'stopped') link.become('offline', reason);
      }
    },
    onFrame(frame) {
      switch (frame.type) {
        case 'link_opened': {
          const link = links.get(frame.data.session_id);
          // The user may have ended it in the meantime.
          if (link?.state === 'connecting') link.become('connected');
          return link?.answerFor(frame.data.calls, socket.send);
        }
        case 'result_kept':
          for (const link of links.values()) link.confirm(frame.data.call_id);
          return;
        case 'link_closed': {
          const link = links.get(frame.data.session_id);
          return link && linkClosed(link, frame.data.reason);
        }
        case 'call':
          return run(frame.data);
        case 'cancel':
          for (const link of links.values()) link.end('cancelled', frame.data.call_id);
          return;
        default:
      }
    },
    refresh,
    close(reason) {
      for (const link of links.values()) stop(link, reason);
    },
  };
}

function report(error: unknown): void {
  console.error(error);
}
