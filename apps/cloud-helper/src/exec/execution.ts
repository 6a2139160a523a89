import { mkdir } from 'node:fs/promises';
import path from 'node:path';
import type { MachineCall, MachineServiceFrame } from '@qd/contracts/machineSocket.ts';
import type { Session } from '@qd/contracts/session.ts';
import type { ApiClient } from '@qd/core/api/client.ts';
import { isApiErrorCode } from '@qd/core/api/errors.ts';
import type { AccountFile } from '../accountFile.ts';
import type { HelperConfig } from '../config.ts';
import { HelperFailure, requireText } from '../failure.ts';
import type { Emit, Methods } from '../protocol.ts';
import type { ServiceSocket } from '../serviceSocket.ts';
import { commandEnv } from './environment.ts';
import { placesOf, type Folders } from './folders.ts';
import { createGuard, type Places } from './guard.ts';
import { createLink, type Link } from './link.ts';
import { createQuestions } from './questions.ts';
import { createSensitivePlaces } from './sensitivePlaces.ts';
import { denied } from './toolFailure.ts';

export interface ExecutionOptions {
  config: HelperConfig;
  file: AccountFile;
  folders: Folders;
  api: ApiClient;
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
/** Why a link stopped that the user wants back only by starting its session anew. */
const FINAL_REASONS: ReadonlySet<string | null> = new Set(['session_gone', 'exec_site_changed']);

export function createExecution(options: ExecutionOptions): Execution {
  const { config, file, folders, api, emit, socket } = options;
  const { home, dataDir: ownData } = config;
  const sensitive = createSensitivePlaces({ home, appData: path.dirname(ownData) });
  const questions = createQuestions(emit);
  const links = new Map<string, Link>();
  let lastBackground = 0;

  for (const [sessionId, projectId] of Object.entries(file.record.links)) {
    links.set(sessionId, newLink(sessionId, projectId));
  }

  function newLink(sessionId: string, projectId: string | null): Link {
    return createLink({ sessionId, projectId, emit, onBackground: reportBackground });
  }

  function reportBackground(): void {
    const processes = [...links.values()].reduce((sum, link) => sum + link.background, 0);
    if (processes === lastBackground) return;
    lastBackground = processes;
    socket.send({ type: 'background', data: { processes } });
  }

  function chatFolder(sessionId: string): string {
    return path.join(config.chatsDir, sessionId);
  }

  function placesOfLink({ sessionId, projectId }: Pick<Link, 'sessionId' | 'projectId'>) {
    const { policy, folders: known } = file.record;
    const own = projectId === null ? [chatFolder(sessionId)] : (known[projectId] ?? []);
    return placesOf(own, policy, projectId === null);
  }

  /** Opens the link, or tells the service its new folders. */
  function open(link: Link): void {
    const places = placesOfLink(link);
    if (!file.record.policy.exec_enabled || !places) return stop(link, 'exec_disabled');
    const { sessionId: session_id, state } = link;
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

  function forget(sessionId: string): Promise<void> {
    return file.change(({ links: { [sessionId]: _gone, ...others } }) => ({ links: others }));
  }

  function refresh(): void {
    for (const link of links.values()) {
      if (link.state !== 'stopped' || link.reason === 'exec_disabled') open(link);
    }
  }

  function contextOf(link: Link, signal: AbortSignal) {
    const places = link.state === 'connected' ? placesOfLink(link) : undefined;
    if (!places) throw denied('not_linked', 'The user has ended the work on this computer.');
    const { policy } = file.record;
    return {
      guard: createGuard({
        places,
        sensitive,
        mode: policy.sensitive_paths_mode,
        home,
        ownData,
        ask: (place) => questions.ask({ sessionId: link.sessionId, path: place }, signal),
      }),
      root: places.roots[0]!,
      isSensitive: (name: string) =>
        sensitive.placeOf(name, 'read', places.roots) !== undefined &&
        policy.sensitive_paths_mode !== 'allow',
      env: commandEnv(process.env, policy.env_overrides),
    };
  }

  function run(call: MachineCall): void {
    const link = links.get(call.session_id);
    if (link) {
      void link.run(call, (signal) => contextOf(link, signal), socket.send);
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
      link.end('interrupted');
      link.become('offline', reason);
      setTimeout(() => link.state === 'offline' && open(link), RESTART_DELAY_MS).unref();
      return;
    }
    link.become('stopped', reason);
    stop(link, reason);
    forget(link.sessionId).catch((error: unknown) => console.error(error));
  }

  /** What a session still needs before its tools can run here. */
  async function prepare(sessionId: string) {
    const session = await sessionOf(sessionId);
    const projectId = session.standalone ? null : session.project_id || null;
    const own = projectId === null ? [chatFolder(sessionId)] : await folders.existing(projectId);
    const { device_id, machine_id, policy } = file.record;
    const places: Places | undefined = placesOf(own, policy, projectId === null);
    return {
      session_id: sessionId,
      project_id: projectId,
      standalone: projectId === null,
      roots: places?.roots ?? own,
      granted_scope: policy.exec_scope,
      granted: policy.exec_enabled === true && places !== undefined,
      needs_folder: own.length === 0,
      device_id: device_id ?? null,
      exec_here:
        (device_id !== undefined && session.exec_device_id === device_id) ||
        (machine_id !== undefined && session.exec_machine_id === machine_id),
      sends_claude_md: false,
    };
  }

  async function sessionOf(session_id: string): Promise<Session> {
    // It names a folder too.
    if (!/^[\w-]{1,128}$/.test(session_id)) {
      throw new HelperFailure('INVALID_ARGUMENT', 'session_id 不合法');
    }
    try {
      return await api.call<Session>('session.GetSession', { session_id });
    } catch (error) {
      if (!isApiErrorCode(error, 'NOT_FOUND')) throw error;
      throw new HelperFailure('LOCAL_EXEC_PENDING', '任务还没有准备好');
    }
  }

  async function start(sessionId: string) {
    const { exec_here, needs_folder, granted, project_id } = await prepare(sessionId);
    if (!exec_here) {
      const details = { reason: 'exec_on_other_machine' };
      throw new HelperFailure('CONFLICT', '这个任务的工具不在这台电脑上执行', details);
    }
    if (needs_folder) {
      throw new HelperFailure('LOCAL_EXEC_NEED_FOLDER', '这个项目在这台电脑上还没有文件夹');
    }
    if (!granted) throw new HelperFailure('LOCAL_EXEC_NOT_AUTHORIZED', '这台电脑还没有允许执行');

    if (project_id === null) await mkdir(chatFolder(sessionId), { recursive: true });
    // Kept over a restart of this program, which the page doesn't hear of.
    await file.change((record) => ({ links: { ...record.links, [sessionId]: project_id } }));
    let link = links.get(sessionId);
    if (link?.projectId !== project_id) {
      // What still runs belongs to the folder of another project.
      if (link) stop(link, 'replaced');
      link = undefined;
    }
    link ??= newLink(sessionId, project_id);
    links.set(sessionId, link);
    open(link);
    return viewOf(link);
  }

  function viewOf(link: Link) {
    return { ...link.view(), scope: file.record.policy.exec_scope };
  }

  const methods: Methods = {
    'local_exec.prepare': (params) => prepare(requireText(params, 'session_id')),
    'local_exec.start': (params) => start(requireText(params, 'session_id')),
    'local_exec.status': () => ({ sessions: [...links.values()].map(viewOf) }),

    async 'local_exec.revoke'(params) {
      const sessionId = requireText(params, 'session_id');
      const link = links.get(sessionId);
      if (link) stop(link, 'revoked');
      await forget(sessionId);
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
     * The host itself asks with an empty record, as after a sleep. The user's own request comes
     * without one, and also brings back what the user had disconnected.
     */
    'local_exec.reconnect'(params) {
      const stopped = [...links.values()].filter(
        ({ state, reason }) =>
          params === undefined && state === 'stopped' && !FINAL_REASONS.has(reason),
      );
      const waiting = [...links.values()].filter(
        ({ state }) => state === 'offline' || state === 'connecting',
      );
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
      refresh();
    },
    lost(reason) {
      for (const link of links.values()) {
        // Nobody waits for the results any longer. What runs in the background goes on.
        link.end('interrupted');
        if (link.state !== 'stopped') link.become('offline', reason);
      }
    },
    onFrame(frame) {
      switch (frame.type) {
        case 'link_opened': {
          const link = links.get(frame.data.session_id);
          // The user may have ended it in the meantime.
          return link?.state === 'connecting' ? link.become('connected') : undefined;
        }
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
