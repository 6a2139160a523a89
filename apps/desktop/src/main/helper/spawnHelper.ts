import { spawn } from 'node:child_process';
import type { Log } from '../log/fileLog.ts';
import { createKeyHider } from '../log/redact.ts';
import { timers } from '../timers.ts';
import { createLineReader } from './lineReader.ts';

/** A running program, as the supervisor sees it. */
export interface HelperProcess {
  /** Does nothing once the program has ended, like `end` and `kill`. */
  write: (text: string) => void;
  /** Closes its standard input. */
  end: () => void;
  kill: (signal?: NodeJS.Signals) => void;
  onLine: (listener: (line: string) => void) => void;
  /** Called once, also when the program has ended already. */
  onExit: (listener: ExitListener) => void;
}

export type ExitListener = (code: number | null, signal: NodeJS.Signals | null) => void;

const MAX_LINE = 4 * 1024 * 1024;
const MAX_LOG_LINE = 2000;
const LAST_OUTPUT_MS = 1000;

export function spawnHelper(file: string, log: Log): HelperProcess {
  const child = spawn(file, [], { stdio: ['pipe', 'pipe', 'pipe'] });
  const lineListeners: ((line: string) => void)[] = [];
  const exitListeners: ExitListener[] = [];
  let exit: Parameters<ExitListener> | null = null;

  const logLine = (line: string): void => log(`[cloud-helper] ${line.slice(0, MAX_LOG_LINE)}`);
  const hideKeys = createKeyHider();
  const readOutput = createLineReader({
    maxLength: MAX_LINE,
    onLine: (line) => {
      for (const listener of lineListeners) listener(line);
    },
    onTooLong: () => logLine('stdout 上一行超过上限，已丢弃'),
  });
  const readErrors = createLineReader({
    maxLength: MAX_LINE,
    onLine(line) {
      const shown = hideKeys(line.replace(/\r$/, ''));
      if (shown !== null) logLine(shown);
    },
    onTooLong() {},
  });
  child.stdout.setEncoding('utf8').on('data', readOutput);
  child.stderr.setEncoding('utf8').on('data', readErrors);
  // The program may end before it has read everything.
  child.stdin.on('error', () => {});

  function report(...how: Parameters<ExitListener>): void {
    if (exit) return;
    exit = how;
    // What the program has left running may hold them open.
    child.stdout.destroy();
    child.stderr.destroy();
    for (const listener of exitListeners) listener(...how);
  }
  child.on('exit', (...how) => {
    const timer = timers.setTimeout(() => report(...how), LAST_OUTPUT_MS);
    child.on('close', () => {
      timers.clearTimeout(timer);
      report(...how);
    });
  });
  child.on('error', (error: NodeJS.ErrnoException) => {
    log(`[cloud-helper] 进程错误：${error.code ?? error.name}`);
    // One that runs can fail to take a signal; its exit is still to come.
    if (child.pid === undefined) report(null, null);
  });

  return {
    write(text) {
      if (!exit) child.stdin.write(text);
    },
    end() {
      if (!exit) child.stdin.end();
    },
    kill(signal = 'SIGTERM') {
      if (!exit) child.kill(signal);
    },
    onLine: (listener) => void lineListeners.push(listener),
    onExit(listener) {
      if (exit) listener(...exit);
      else exitListeners.push(listener);
    },
  };
}
