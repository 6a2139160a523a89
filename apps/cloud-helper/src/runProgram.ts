import pkg from '../package.json' with { type: 'json' };
import { allEnded } from './exec/command.ts';
import type { Helper, HelperOptions } from './helper.ts';
import { serveLines } from './protocol.ts';

/** Serves the host over standard input and output until either side ends. */
export function runProgram(create: (options: HelperOptions) => Helper): void {
  const write = (line: string): void => void process.stdout.write(line);
  const helper = create({
    version: pkg.version,
    emit: (event, data) => write(`${JSON.stringify({ event, data })}\n`),
    // After its answer.
    onShutdown: () => void setImmediate(end),
  });

  function end(): void {
    helper.close();
    // Commands may have something to save first.
    void allEnded().then(() => process.exit());
  }

  serveLines({ input: process.stdin, write, call: helper.call });
  process.stdin.on('end', end);
  // The host may be gone without having read everything.
  process.stdout.on('error', end);
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, end);
}
