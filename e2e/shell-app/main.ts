import path from 'node:path';
import { createBrowserShell } from '@qd/shell/browser/browserShell.ts';
import type { Connection, Session } from '@qd/shell/browser/protocol.ts';
import type { Shell } from '@qd/shell/shell.ts';
import type { AppWindow } from '@qd/shell/window.ts';

/** What the functions that a test sends here may use. */
export interface AppContext {
  shell: Shell;
  window: AppWindow;
  browser: Connection;
  /** A session of the test's own with the page whose address begins so. */
  control: (url: string) => Promise<Session>;
  /** Free for the test. */
  notes: Record<string, unknown>;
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

const [userData = '', service = '', mode = 'headless'] = process.argv.slice(2);
const partition = 'persist:main';
const notes: Record<string, unknown> = {};
const browser = Promise.withResolvers<Connection>();

const shell = createBrowserShell({
  appId: 'example.tolvenar.shell-test',
  name: 'Shell test',
  version: '1.0.0',
  packaged: false,
  icon: path.join(import.meta.dirname, 'icon.png'),
  isHeadless: mode === 'headless',
  onConnection: browser.resolve,
});

function send(message: AppMessage): void {
  process.send?.(message);
}

function openWindow(): AppWindow {
  const window = shell.openWindow({
    partition,
    width: 1000,
    height: 700,
    minWidth: 600,
    minHeight: 400,
    bridgeScript: path.join(import.meta.dirname, 'bridge.js'),
  });
  window.on('ready-to-show', () => window.show());
  window.page.load('app://bundle/index.html');
  return window;
}

/** The packaged pages and, below `/api/`, the service of the test. */
function serve(): void {
  const main = shell.partition(partition);
  main.beforeRequest('app://bundle/api/', ({ frameOrigin }) => frameOrigin === 'app://bundle');
  main.beforeSocket(service.replace(/^http/, 'ws'), (headers) => {
    headers.set('origin', service);
    return headers;
  });
  main.handle(async ({ url, method, headers, body, signal }) => {
    const { pathname } = new URL(url);
    if (pathname.startsWith('/api/')) {
      headers.delete('origin');
      const target = new URL(pathname.slice('/api'.length), service);
      const answer = await main.fetch(target, {
        method,
        headers,
        signal,
        ...(body && { body, duplex: 'half' }),
      });
      return { status: answer.status, headers: answer.headers, body: answer.body };
    }
    const page = '<!doctype html><title>Interface</title><h1>Interface</h1><textarea></textarea>';
    const policy = "default-src 'self' 'unsafe-eval'; connect-src 'self'; frame-src *";
    return {
      status: 200,
      headers: new Headers({
        'content-type': 'text/html; charset=utf-8',
        'content-security-policy': policy,
      }),
      body: page,
    };
  });
}

const sessions = new Map<string, Session>();

async function control(url: string): Promise<Session> {
  const connection = await browser.promise;
  const { targetInfos } = await connection.send('Target.getTargets', { filter: [{}] });
  const target = targetInfos.find((info) => info.type !== 'tab' && info.url.startsWith(url));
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
}

async function start(): Promise<void> {
  shell.app.paths.userData = userData;
  if (!shell.app.lock()) {
    send({ type: 'refused' });
    shell.app.quit();
    return;
  }
  shell.handle('echo', (_, ...args) => args);
  shell.handle('fail', () => {
    throw new RangeError('CANCELLED: 已取消');
  });
  await shell.app.whenReady();
  serve();
  const window = openWindow();
  window.page.on('load-finished', () => send({ type: 'loaded' }));
  const context: AppContext = { shell, window, browser: await browser.promise, control, notes };

  process.on('message', (message) => {
    const { id, source, arg } = message as RunMessage;
    // oxlint-disable-next-line no-implied-eval -- the test's own code
    const run = new Function(`return (${source})`)() as (
      context: AppContext,
      arg: unknown,
    ) => unknown;
    Promise.resolve(run(context, arg)).then(
      (result) => send({ type: 'done', id, result }),
      (error: unknown) => send({ type: 'failed', id, message: String(error) }),
    );
  });
}

process.on('disconnect', () => shell.app.exit(0));
void start();
