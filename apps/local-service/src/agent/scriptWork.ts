import { spawn } from 'node:child_process';
import { say, status, type Scenario, type ScenarioEvent, type TextPair } from './scenario.ts';

export interface Script {
  /** The program and its arguments. No shell reads them. */
  argv: readonly string[];
  /** Where it runs. */
  folder: string;
}

/** Of a long output the end is kept, which tells how it went. */
const MAX_OUTPUT = 20_000;
/** Of it, the chat shows this much at once. */
const MAX_SHOWN = 2_000;
const KILL_GRACE_MS = 2_000;
/** What a shell answers for a program that it can't start. */
const NOT_STARTED = 127;
/**
 * Runs in the script's process group from before its start, and ends the group once this service is
 * gone, in whichever way: the read returns when the other end of the pipe closes. It outlives a polite
 * end, for what in the group ignores that.
 */
const KEEPER =
  'trap "" TERM; (read -r _ <&3; kill -s KILL 0) >/dev/null 2>&1 & ' +
  'trap - TERM; exec 3<&-; exec "$@"';

/** A turn in which the script runs and nothing else happens. It ends with the turn. */
export function runScript(script: Script): Scenario {
  return async function* (signal) {
    yield status({ status: 'turn_started' });
    yield step('started', { input: { command: commandLine(script.argv) } });
    const { exit_code, output } = await run(script, signal);
    yield step(exit_code === 0 ? 'finished' : 'failed', { output, exit_code });
    if (output.trim()) yield say(codeBlock(output.slice(-MAX_SHOWN)));
    if (exit_code === 0) return;
    yield { type: 'error', payload: { message: failedText(exit_code) } };
    yield status({ status: 'run_failed' });
  };
}

/** How the command would be written in a terminal, for people to read. */
export function commandLine(argv: readonly string[]): string {
  return argv
    .map((part) => (/^[\w./:=@%+,-]+$/.test(part) ? part : `'${part.replaceAll("'", `'\\''`)}'`))
    .join(' ');
}

async function run({ argv, folder }: Script, signal: AbortSignal) {
  const isKept = process.platform !== 'win32';
  const [program = '', ...args] = isKept ? ['/bin/sh', '-c', KEEPER, 'sh', ...argv] : argv;
  // A group of its own, so that what it starts ends with it.
  const child = spawn(program, args, {
    cwd: folder,
    detached: true,
    stdio: ['ignore', 'pipe', 'pipe', 'pipe'],
  });
  let output = '';
  for (const stream of [child.stdout!, child.stderr!]) {
    stream.setEncoding('utf8').on('data', (text: string) => {
      output = (output + text).slice(-MAX_OUTPUT);
    });
  }

  function end(name: NodeJS.Signals): void {
    try {
      if (child.pid !== undefined) process.kill(-child.pid, name);
    } catch {
      // All of it has ended already.
    }
  }
  function stop(): void {
    end('SIGTERM');
    setTimeout(end, KILL_GRACE_MS, 'SIGKILL').unref();
  }
  const endAtOnce = (): void => end('SIGKILL');

  signal.addEventListener('abort', stop);
  process.once('exit', endAtOnce);
  try {
    const exit_code = await new Promise<number>((resolve) => {
      child.on('error', ({ message }) => {
        output = message;
        resolve(NOT_STARTED);
      });
      child.on('exit', (code) => {
        end('SIGKILL');
        child.stdio[3]?.destroy();
        // What has left the group may hold the output open for ever.
        const timer = setTimeout(() => child.stdio.forEach((pipe) => pipe?.destroy()), 500);
        child.on('close', () => {
          clearTimeout(timer);
          resolve(code ?? 1);
        });
      });
    });
    return { exit_code, output };
  } finally {
    signal.removeEventListener('abort', stop);
    process.off('exit', endAtOnce);
  }
}

function step(
  phase: 'started' | 'finished' | 'failed',
  fields: { input?: { command: string }; output?: string; exit_code?: number },
): ScenarioEvent {
  return { type: 'tool', payload: { tool_call_id: 'script', tool: 'Bash', phase, ...fields } };
}

/** In a fence that nothing in the text can close. */
function codeBlock(text: string): string {
  const longest = Math.max(2, ...(text.match(/`+/g) ?? []).map((ticks) => ticks.length));
  const fence = '`'.repeat(longest + 1);
  return `${fence}text\n${text.trimEnd()}\n${fence}`;
}

function failedText(exitCode: number): TextPair {
  return { zh: `脚本失败，退出码 ${exitCode}`, en: `The script failed with exit code ${exitCode}` };
}
