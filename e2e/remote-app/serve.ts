import { setTimeout as delay } from 'node:timers/promises';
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

/** Leads to the pages of the browser that runs now. After a crash that is another one. */
export function controlPages() {
  const browser = Promise.withResolvers<Connection>();
  let latest: Connection | null = null;
  const sessions = new Map<string, Session>();

  const control: RemoteContext['control'] = async (url) => {
    const connection = latest ?? (await browser.promise);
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
    const session = watched(connection, connection.session(sessionId), target.targetId);
    session.tell('Debugger.enable');
    sessions.set(target.targetId, session);
    return session;
  };

  return {
    control,
    /** The first one. */
    browser: browser.promise,
    onConnection: (connection: Connection): void => {
      latest = connection;
      browser.resolve(connection);
    },
  };
}

/** Pages answer sooner even on a machine that is several times too busy. */
const SILENCE_MS = 45_000;

/** The session, which says why when it gets no answer: the test's own timeout wouldn't. */
function watched(connection: Connection, session: Session, targetId: string): Session {
  return {
    ...session,
    async send(method, ...params) {
      const timer = setTimeout(() => {
        const tell = (reason: string) =>
          console.error(`No answer to ${method} ${JSON.stringify(params)}: ${reason}`);
        explainSilence(connection, session, targetId).then(tell, () => tell('the page has gone.'));
      }, SILENCE_MS);
      try {
        return await session.send(method, ...params);
      } finally {
        clearTimeout(timer);
      }
    },
  };
}

async function explainSilence(
  connection: Connection,
  session: Session,
  targetId: string,
): Promise<string> {
  const inTime = <Answer>(answer: Promise<Answer>) =>
    Promise.race([answer, delay(10_000, null, { ref: false })]);
  const attached = await inTime(
    connection.send('Target.attachToTarget', { targetId, flatten: true }),
  );
  if (!attached) return 'the browser is silent, too.';

  const other = connection.session(attached.sessionId);
  if (await inTime(other.send('Runtime.evaluate', { expression: '1' }))) {
    return 'the page answers others.';
  }

  const paused = new Promise<string>((resolve) => {
    session.on('Debugger.paused', ({ callFrames }) => {
      session.tell('Debugger.resume');
      const places = callFrames.map(({ functionName, url, location }) =>
        [functionName, url, location.lineNumber, location.columnNumber].join(':'),
      );
      resolve(`its script stands at\n${places.join('\n')}`);
    });
  });
  session.tell('Debugger.pause');
  return (await inTime(paused)) ?? 'the page is silent, and runs no script.';
}
