import type { Connection, Session } from '@qd/shell/browser/protocol.ts';
import type { Shell } from '@qd/shell/shell.ts';

/** What the functions that a test sends may use, whatever the app. */
export interface RemoteContext {
  shell: Shell;
  /** A session of the test's own with the page whose address begins so. */
  control: (url: string) => Promise<Session>;
}

/** From the test: a function's source and its argument. */
export interface RunMessage {
  id: number;
  source: string;
  arg: unknown;
}

export type AppMessage =
  | { type: 'loaded' }
  | { type: 'refused' }
  | { type: 'done'; id: number; result: unknown }
  | { type: 'failed'; id: number; message: string };

export function tellTest(message: AppMessage): void {
  process.send?.(message);
}

/** The app's end: does what its test sends, and ends with it. */
export function serveTest<Context extends RemoteContext>(context: Context): void {
  process.on('disconnect', () => context.shell.app.exit(0));
  process.on('message', (message) => {
    const { id, source, arg } = message as RunMessage;
    // oxlint-disable-next-line no-implied-eval -- the test's own code
    const run = new Function(`return (${source})`)() as (context: Context, arg: unknown) => unknown;
    Promise.resolve(run(context, arg)).then(
      (result) => tellTest({ type: 'done', id, result }),
      (error: unknown) => tellTest({ type: 'failed', id, message: String(error) }),
    );
  });
}

export function controlPages(browser: Promise<Connection>): RemoteContext['control'] {
  const sessions = new Map<string, Session>();

  return async (url) => {
    const connection = await browser;
    const { targetInfos } = await connection.send('Target.getTargets', { filter: [{}] });
    const isPage = (type: string) => type !== 'tab' && type !== 'worker';
    const target = targetInfos.find((info) => isPage(info.type) && info.url.startsWith(url));
    if (!target) throw new Error(`No page at ${url}.`);
    const known = sessions.get(target.targetId);
    if (known) return known;
    const { sessionId } = await connection.send('Target.attachToTarget', {
      targetId: target.targetId,
      flatten: true,
    });
    const session = connection.session(sessionId);
    sessions.set(target.targetId, session);
    return session;
  };
}
