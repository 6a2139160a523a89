import { fork, type ChildProcess } from 'node:child_process';
import { randomInt } from 'node:crypto';
import { once } from 'node:events';
import { connect, createServer } from 'node:net';

/** A server of a project that listens, or did when it was last looked at. */
export interface SiteServer {
  projectId: string;
  port: number;
  /** Whose agent started it. */
  sessionId?: string;
  process?: string;
  pid?: number;
}

/** How a server is started, and started again. */
export interface Launch {
  projectId: string;
  /** Absent when no agent asked for it. */
  sessionId?: string;
  folder: string;
  /** A script for Node, with what follows it on the command line. */
  script: readonly string[];
}

export type LaunchResult = { port: number } | { output: string };

export interface SiteServersOptions {
  /** Hears of each project in which a port opened or closed. */
  onChange: (projectId: string, added: number[]) => void;
  /** Where the search for a free port begins. */
  firstPort?: number;
  /** How often the ports are looked at that no child process tells about. */
  watchMs?: number;
}

export type SiteServers = ReturnType<typeof createSiteServers>;

/** People expect a development server there. */
const FIRST_PORT = 3000;
const PORT_COUNT = 1_000;
/** A site may compile for long before it listens. */
const START_TIMEOUT_MS = 60_000;
const MAX_OUTPUT = 2_000;
const BEFORE_SCRIPT = ['--import', new URL('endWithService.ts', import.meta.url).href];

/**
 * The development servers of all projects: those that agents start as child processes, and those
 * that somebody runs by themselves and has declared. No port is here twice, since all projects share
 * this machine.
 */
export function createSiteServers(options: SiteServersOptions) {
  const { onChange, firstPort = FIRST_PORT, watchMs = 1_000 } = options;
  const open = new Map<number, SiteServer>();
  const children = new Map<ChildProcess, number | undefined>();
  const projectIds = new WeakMap<ChildProcess, string>();
  /** How the server on a port was started, also when it has ended. */
  const launches = new Map<number, Launch>();
  const declared = new Map<number, SiteServer>();
  let watch: NodeJS.Timeout | undefined;
  let isClosed = false;

  function setOpen(server: SiteServer, isOpen: boolean): void {
    const { port, projectId } = server;
    if (open.has(port) === isOpen) return;
    if (isOpen) open.set(port, server);
    else open.delete(port);
    onChange(projectId, isOpen ? [port] : []);
  }

  /** Starts the server, on the given port or a free one. Answers with its output if it only ends. */
  async function start(
    launch: Launch,
    port?: number,
    searchFrom = firstPort,
  ): Promise<LaunchResult> {
    const { projectId, sessionId, folder, script } = launch;
    const [file = '', ...args] = script;
    const usedPort = port ?? (await freePort(searchFrom));
    if (isClosed) return { output: '' };
    const child = fork(file, args, {
      cwd: folder,
      env: { ...process.env, PORT: String(usedPort) },
      execArgv: BEFORE_SCRIPT,
      stdio: ['ignore', 'pipe', 'pipe', 'ipc'],
    });
    children.set(child, undefined);
    projectIds.set(child, projectId);
    let output = '';
    for (const stream of [child.stdout, child.stderr]) {
      stream?.setEncoding('utf8').on('data', (text: string) => {
        output = (output + text).slice(-MAX_OUTPUT);
      });
    }

    const { promise: result, resolve } = Promise.withResolvers<LaunchResult>();
    const timer = setTimeout(() => child.kill('SIGKILL'), START_TIMEOUT_MS);
    child.on('message', (message) => {
      const heard = (message as { port: number }).port;
      // It may open others, for its own use.
      if (children.get(child) !== undefined) return;
      clearTimeout(timer);
      children.set(child, heard);
      launches.set(heard, launch);
      setOpen({ projectId, sessionId, port: heard, process: 'node', pid: child.pid }, true);
      resolve({ port: heard });
    });
    child.on('error', (error) => resolve({ output: error.message }));
    child.on('close', () => {
      clearTimeout(timer);
      const heard = children.get(child);
      children.delete(child);
      if (heard !== undefined) setOpen({ projectId, port: heard }, false);
      resolve({ output: output.trim() });
    });
    const started = await result;
    // Somebody else was quicker to take the port. Several that try again must not meet at the next one.
    const isTaken = 'output' in started && started.output.includes('EADDRINUSE');
    return isTaken && port === undefined
      ? start(launch, undefined, firstPort + randomInt(PORT_COUNT))
      : started;
  }

  /** Ends the server that an agent started on the port; false when there is none. */
  async function stop(port: number): Promise<boolean> {
    const child = [...children.keys()].find((found) => children.get(found) === port);
    if (!child) return false;
    const closed = once(child, 'close');
    child.kill('SIGKILL');
    await closed;
    return true;
  }

  /** Ends the servers of a project that goes away, also those that only start. */
  async function endAll(projectId: string): Promise<void> {
    for (const server of declared.values()) {
      if (server.projectId !== projectId) continue;
      declared.delete(server.port);
      setOpen(server, false);
    }
    const ending = [...children.keys()].filter((child) => projectIds.get(child) === projectId);
    await Promise.all(
      ending.map((child) => {
        const closed = once(child, 'close');
        child.kill('SIGKILL');
        return closed;
      }),
    );
  }

  /** Somebody runs a server of the project on that port, now or later. */
  async function declare(server: SiteServer): Promise<void> {
    declared.set(server.port, server);
    watch ??= setInterval(() => void lookAtDeclared(), watchMs).unref();
    await lookAtDeclared();
  }

  async function lookAtDeclared(): Promise<void> {
    await Promise.all(
      [...declared.values()].map(async (server) => setOpen(server, await isListening(server.port))),
    );
  }

  /** Ends everything at once, so that it can also run when the process exits. */
  function close(): void {
    isClosed = true;
    clearInterval(watch);
    declared.clear();
    for (const child of children.keys()) child.kill('SIGKILL');
  }

  return {
    start,
    stop,
    endAll,
    declare,
    close,
    /** Those of all projects, the last one to open at the end. */
    all: () => [...open.values()],
    of: (projectId: string) =>
      [...open.values()].filter((server) => server.projectId === projectId),
    has: (projectId: string, port: number) => open.get(port)?.projectId === projectId,
    /** How the project's server on that port was started last. */
    launchOf(projectId: string, port: number): Launch | undefined {
      const launch = launches.get(port);
      return launch?.projectId === projectId ? launch : undefined;
    },
  };
}

/** Some servers listen on `::1` alone, others on `127.0.0.1`; the name leads to both. */
export function isListening(port: number): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect({ host: 'localhost', port });
    socket.on('connect', () => resolve(true)).on('error', () => resolve(false));
    socket.on('connect', () => socket.destroy());
  });
}

async function freePort(first: number): Promise<number> {
  for (let port = first; port < first + PORT_COUNT; port += 1) {
    if (!(await isListening(port)) && (await canListen(port))) return port;
  }
  throw new Error('No port is free');
}

function canListen(port: number): Promise<boolean> {
  return new Promise((resolve) => {
    const server = createServer();
    server.on('error', () => resolve(false));
    server.listen(port, () => server.close(() => resolve(true)));
  });
}
