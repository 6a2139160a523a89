import { spawn } from 'node:child_process';
import { existsSync } from 'node:fs';

export interface CommandOptions {
  command: string;
  cwd: string;
  env: NodeJS.ProcessEnv;
  onOutput: (text: string) => void;
}

export interface Command {
  /** Its exit code, null after a signal, once all that it has started is gone too. */
  ended: Promise<number | null>;
  /** Ends it with all that it has started. */
  stop: () => void;
}

const SHELL = existsSync('/bin/bash') ? '/bin/bash' : '/bin/sh';
/**
 * Runs beside the command, in its process group, and ends the group once this program is gone, in
 * whichever way: the read returns when the other end of the pipe closes. It outlives a polite end, for
 * what in the group ignores that.
 */
const KEEPER =
  'trap "" TERM; (read -r _ <&3; kill -KILL 0) >/dev/null 2>&1 & ' +
  'trap - TERM; exec 3<&- 2>&1; exec "$0" -c "$1"';
const KILL_GRACE_MS = 2_000;
/** A process that has left the group may hold the output open for ever. */
const LAST_OUTPUT_MS = 500;

const running = new Set<Promise<unknown>>();

/** Settles once no command runs any more. */
export async function allEnded(): Promise<void> {
  await Promise.allSettled(running);
}

/** Starts a command in a process group of its own. */
export function startCommand({ command, cwd, env, onOutput }: CommandOptions): Command {
  const child = spawn('/bin/sh', ['-c', KEEPER, SHELL, command], {
    cwd,
    env,
    detached: true,
    // Both streams through one pipe, which keeps their order.
    stdio: ['ignore', 'pipe', 'ignore', 'pipe'],
  });
  const { promise: ended, resolve, reject } = Promise.withResolvers<number | null>();
  const forget = () => running.delete(ended);
  running.add(ended);
  ended.then(forget, forget);
  const output = child.stdout!;
  let isStopped = false;
  output.setEncoding('utf8').on('data', onOutput);
  child.on('error', reject);
  child.on('exit', (code) => {
    stop();
    // Not the end of all its pipes: the keeper's stays open a little longer.
    if (output.closed) return resolve(code);
    const timer = setTimeout(() => output.destroy(), LAST_OUTPUT_MS);
    output.on('close', () => {
      clearTimeout(timer);
      resolve(code);
    });
  });

  function stop(): void {
    // Once only: a later signal could meet a group that has got the same number by then.
    if (isStopped) return;
    isStopped = true;
    if (signalGroup('SIGTERM')) setTimeout(signalGroup, KILL_GRACE_MS, 'SIGKILL').unref();
  }

  function signalGroup(signal: NodeJS.Signals): boolean {
    try {
      return child.pid !== undefined && process.kill(-child.pid, signal);
    } catch {
      // The whole group is gone.
      return false;
    }
  }

  return { ended, stop };
}
