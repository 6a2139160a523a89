import { type ChildProcess, fork } from 'node:child_process';
import path from 'node:path';
import type { AppMessage, RemoteContext, RunMessage } from './serve.ts';

export interface RemoteApp<Context> {
  /** From the start of the process until the page had loaded. */
  readonly startMs: number;
  readonly process: ChildProcess;
  readonly exited: Promise<number | null>;
  /** Ends it at once, and everything that it started. */
  stop: () => Promise<void>;
  /**
   * Runs a function inside the app and gives its result. It crosses as text, so it sees nothing from
   * around it but the argument.
   */
  run: <Arg, Result>(
    action: (context: Context, arg: Arg) => Result,
    ...arg: undefined extends Arg ? [] : [Arg]
  ) => Promise<Awaited<Result>>;
  /** Runs an expression in the page whose address begins so: without one, in the window's own. */
  evaluate: (expression: string, url?: string) => Promise<unknown>;
}

export interface RemoteAppOptions {
  /** File of the program, which calls `serveTest`. */
  program: string;
  args: string[];
  env?: NodeJS.ProcessEnv;
}

/** Starts an app in its own process. Resolves once its page has loaded, or it had to give way. */
export async function startRemoteApp<Context extends RemoteContext>(
  options: RemoteAppOptions,
): Promise<RemoteApp<Context>> {
  const startedMs = performance.now();
  const env = {
    ...process.env,
    NODE_COMPILE_CACHE: path.join(import.meta.dirname, '../../node_modules/.cache/compile'),
    ...options.env,
  };
  const child = fork(options.program, options.args, { env, execArgv: [], silent: true });
  // As the test's own words, which show when it fails.
  for (const output of [child.stdout, child.stderr]) {
    output?.setEncoding('utf8').on('data', (text: string) => console.log(text.trimEnd()));
  }
  const waiting = new Map<number, PromiseWithResolvers<unknown>>();
  const started = Promise.withResolvers<void>();
  let lastId = 0;

  child.on('message', (data) => {
    const message = data as AppMessage;
    if (message.type === 'loaded' || message.type === 'refused') return started.resolve();
    const answer = waiting.get(message.id);
    waiting.delete(message.id);
    if (message.type === 'done') answer?.resolve(message.result);
    else answer?.reject(new Error(message.message));
  });
  const exited = new Promise<number | null>((resolve) => {
    child.on('exit', (code) => {
      const error = new Error(`The app ended with code ${code}.`);
      started.reject(error);
      for (const answer of waiting.values()) answer.reject(error);
      resolve(code);
    });
  });
  await started.promise;

  const run: RemoteApp<Context>['run'] = (action, ...[arg]) => {
    lastId += 1;
    // Whoever asks again and again may do so once more when the app has gone.
    if (!child.connected) return Promise.reject(new Error('The app has ended'));
    const answer = Promise.withResolvers<unknown>();
    waiting.set(lastId, answer);
    child.send({ id: lastId, source: action.toString(), arg } satisfies RunMessage);
    return answer.promise as Promise<never>;
  };

  return {
    startMs: performance.now() - startedMs,
    process: child,
    exited,
    async stop() {
      if (child.connected) run(({ shell }) => shell.app.exit(0)).catch(() => {});
      await exited;
    },
    run,
    evaluate: (expression, url = 'https://bundle.invalid/') =>
      run(
        async ({ control }, script: { url: string; expression: string }) => {
          const session = await control(script.url);
          const { result, exceptionDetails } = await session.send('Runtime.evaluate', {
            expression: script.expression,
            awaitPromise: true,
            returnByValue: true,
            userGesture: true,
          });
          if (exceptionDetails) throw new Error(exceptionDetails.exception?.description);
          return result.value as unknown;
        },
        { url, expression },
      ),
  };
}
