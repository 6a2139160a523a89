import { execFile, spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync } from 'node:fs';
import { promisify } from 'node:util';
import { createHider } from '@qd/contracts/hiddenValues.ts';
import type { CommandEnv } from './environment.ts';

export interface CommandOptions extends CommandEnv {
  command: string;
  cwd: string;
  /** What is taken out of its output. */
  hidden: readonly string[];
  onOutput: (text: string) => void;
}

export interface Command {
  /** Its exit code, null after a signal. What it has started ends with it. */
  ended: Promise<number | null>;
  /** Ends it with all that it has started. */
  stop: () => void;
}

const SHELL = existsSync('/bin/bash') ? '/bin/bash' : '/bin/sh';
/**
 * Lists what descends from a command, also what has left its process group, as servers do. All of it
 * carries the command's id in its environment. What looks for it must not spell it out in its own
 * arguments: on macOS these stand in the same list.
 */
const MARKED = `marked() {
  if [ -d /proc/self ]; then grep -ls "QD_COMMAND=$1" /proc/[0-9]*/environ | tr -cd '0-9\\n'
  else ps -axEwwo pid=,command= | awk -v id="$1" 'index($0, "QD_" "COMMAND=" id) { print $1 }'; fi
}`;
/**
 * Runs beside the command, in its process group, and ends all of it once this program is gone, in
 * whichever way: the read returns when the other end of the pipe closes. It outlives a polite end, for
 * what in the group ignores that.
 */
const KEEPER = `${MARKED}
trap "" TERM
(read -r _ <&3; for _ in 1 2 3; do kill -KILL $(marked "$2"); done; kill -KILL 0) >/dev/null 2>&1 &
trap - TERM
export QD_COMMAND="$2"
exec 3<&- 2>&1
exec "$0" -c "$1"`;
/** Ends what has left the group, politely first. What is in there gets its own signals. */
const END_STRAYS = `${MARKED}
strays() { for pid in $(marked "$1"); do [ "$(ps -o pgid= -p "$pid")" -eq "$2" ] || echo "$pid"; done; }
found=$(strays "$@")
[ "$found" ] || exit
kill -TERM $found
for _ in 1 2 3 4 5 6 7 8 9 10; do sleep 0.2; [ "$(strays "$@")" ] || exit; done
kill -KILL $(strays "$@")`;
/** An "&" that leaves something to run on, unlike "&&" and "2>&1". */
const BACKGROUND = /(?<![&>|])&(?![&>])/;
const LEFT_NOTE =
  '[What this command left running has ended with it. Run that as a background command to keep it.]\n';
const KILL_GRACE_MS = 2_000;
/** A process that has left the group may hold the output open until it is found. */
const LAST_OUTPUT_MS = 500;

/** Commands, and what still ends after them. */
const running = new Set<Promise<unknown>>();

/** Settles once nothing runs any more that a command has started. */
export async function allEnded(): Promise<void> {
  while (running.size > 0) await Promise.allSettled(running);
}

function track(work: Promise<unknown>): void {
  const forget = () => running.delete(work);
  running.add(work);
  work.then(forget, forget);
}

async function isAnyLeft(id: string): Promise<boolean> {
  const list = promisify(execFile)('/bin/sh', ['-c', `${MARKED}\nmarked "$1"`, 'sh', id]);
  return (await list.catch(() => ({ stdout: '' }))).stdout !== '';
}

/** Starts a command in a process group of its own. */
export function startCommand(options: CommandOptions): Command {
  const { command, cwd, env, note, hidden, onOutput } = options;
  const id = crypto.randomUUID();
  const child = spawn('/bin/sh', ['-c', KEEPER, SHELL, command, id], {
    cwd,
    env,
    detached: true,
    // Both streams through one pipe, which keeps their order.
    stdio: ['ignore', 'pipe', 'ignore', 'pipe'],
  });
  const { promise: ended, resolve, reject } = Promise.withResolvers<number | null>();
  track(ended);
  const output = child.stdout!;
  let isStopped = false;
  const hider = createHider(hidden);
  const closed = Promise.withResolvers<void>();
  if (note !== '') onOutput(note);
  output.setEncoding('utf8').on('data', (text: string) => onOutput(hider.push(text)));
  output.on('close', closed.resolve);
  child.on('error', reject);
  child.on('exit', (code) => void finish(code));

  async function finish(code: number | null): Promise<void> {
    const hasLeft = !isStopped && BACKGROUND.test(command) && (await isAnyLeft(id));
    stop();
    // Not the end of all its pipes: the keeper's stays open a little longer.
    const timer = setTimeout(() => output.destroy(), LAST_OUTPUT_MS);
    await closed.promise;
    clearTimeout(timer);
    onOutput(hider.flush() + (hasLeft ? LEFT_NOTE : ''));
    resolve(code);
  }

  function stop(): void {
    // Once only: a later signal could meet a group that has got the same number by then.
    if (isStopped || child.pid === undefined) return;
    isStopped = true;
    if (signalGroup('SIGTERM')) setTimeout(signalGroup, KILL_GRACE_MS, 'SIGKILL').unref();
    const script = spawn('/bin/sh', ['-c', END_STRAYS, 'sh', id, `${child.pid}`], {
      stdio: 'ignore',
    });
    track(once(script, 'exit'));
  }

  function signalGroup(signal: NodeJS.Signals): boolean {
    try {
      return process.kill(-child.pid!, signal);
    } catch {
      // The whole group is gone.
      return false;
    }
  }

  return { ended, stop };
}
