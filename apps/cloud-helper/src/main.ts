import pkg from '../package.json' with { type: 'json' };
import { createHelper } from './helper.ts';
import { serveLines } from './protocol.ts';

/**
 * The program that works on this computer for agents in the cloud. The app's host starts it, talks to
 * it over standard input and output, and ends it.
 */
const write = (line: string): void => void process.stdout.write(line);
const helper = createHelper({
  version: pkg.version,
  emit: (event, data) => write(`${JSON.stringify({ event, data })}\n`),
  // After its answer.
  onShutdown: () => void setImmediate(end),
});

function end(): void {
  helper.close();
  // Commands that are still running end with this process.
  process.exit();
}

serveLines({ input: process.stdin, write, call: helper.call });
process.stdin.on('end', end);
// The host may be gone without having read everything.
process.stdout.on('error', end);
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, end);
