import type { ExitListener, HelperProcess } from '../helper/spawnHelper.ts';

/** The answer to a request. One that throws a record answers with that error. */
export type HelperScript = Record<string, (params: unknown) => unknown>;

export interface FakeHelperProcess extends HelperProcess {
  /** What the host has sent, as in `auth.set {"user_id":"u1"}`. Without its pings. */
  readonly requests: string[];
  /** The signals that it got. */
  readonly signals: string[];
  say: (line: unknown) => void;
  exit: (code?: number | null, signal?: NodeJS.Signals | null) => void;
}

/** A local execution program that plays a script. What stands not in it gets an empty answer. */
export function fakeHelperProcess(script: HelperScript = {}): FakeHelperProcess {
  const lineListeners: ((line: string) => void)[] = [];
  const exitListeners: ExitListener[] = [];
  let ended: Parameters<ExitListener> | null = null;

  const process: FakeHelperProcess = {
    requests: [],
    signals: [],
    write(text) {
      const { id, method, params } = JSON.parse(text) as {
        id: number;
        method: string;
        params?: unknown;
      };
      if (method !== 'helper.ping') {
        process.requests.push(`${method} ${JSON.stringify(params) ?? ''}`.trimEnd());
      }
      void answer(id, script[method], params);
    },
    end: () => process.signals.push('end'),
    kill: (signal = 'SIGTERM') => process.signals.push(signal),
    onLine: (listener) => void lineListeners.push(listener),
    onExit(listener) {
      if (ended) listener(...ended);
      else exitListeners.push(listener);
    },
    say(line) {
      const text = typeof line === 'string' ? line : JSON.stringify(line);
      if (!ended) for (const listener of lineListeners) listener(text);
    },
    exit(code = 1, signal = null) {
      if (ended) return;
      ended = [code, signal];
      for (const listener of exitListeners) listener(code, signal);
    },
  };
  async function answer(id: number, play: HelperScript[string] = () => ({}), params?: unknown) {
    // Later than the request, as from another process.
    await Promise.resolve();
    try {
      process.say({ id, result: await play(params) });
    } catch (error) {
      process.say({ id, error });
    }
  }

  return process;
}
