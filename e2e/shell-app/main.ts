import path from 'node:path';
import { createBrowserShell } from '@qd/shell/browser/browserShell.ts';
import type { Connection } from '@qd/shell/browser/protocol.ts';
import type { AppWindow } from '@qd/shell/window.ts';
import { controlPages, type RemoteContext, serveTest, tellTest } from '../remote-app/serve.ts';

/** What the functions that a test sends here may use. */
export interface AppContext extends RemoteContext {
  window: AppWindow;
  browser: Connection;
  /** Free for the test. */
  notes: Record<string, unknown>;
}

const [userData = '', service = '', mode = 'headless'] = process.argv.slice(2);
const partition = 'persist:main';
/**
 * One object for the whole life of the process, so that one sent function can keep a view for a
 * later one to destroy.
 */
const notes: Record<string, unknown> = {};
const { browser, control, onConnection } = controlPages();

const shell = createBrowserShell({
  appId: 'example.tolvenar.shell-test',
  name: 'Shell test',
  version: '1.0.0',
  packaged: false,
  icon: path.join(import.meta.dirname, 'icon.png'),
  isHeadless: mode === 'headless',
  patienceMs: 200_000,
  onConnection,
});

function openWindow(): AppWindow {
  const window = shell.openWindow({
    partition,
    width: 1000,
    height: 700,
    minWidth: 600,
    minHeight: 400,
    background: '#ffffff',
    bridgeScript: path.join(import.meta.dirname, 'bridge.js'),
  });
  // Heard before loading starts, so that the window can't miss its moment to show.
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
      // `/api/v1/x` becomes `/v1/x` at the service. The origin has been taken off, so the service
      // sees a request without one.
      const target = new URL(pathname.slice('/api'.length), service);
      // `fetch` takes a stream as its body only with `duplex: 'half'`; without a body neither is
      // passed.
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

async function start(): Promise<void> {
  shell.app.paths.userData = userData;
  if (!shell.app.lock()) {
    tellTest({ type: 'refused' });
    shell.app.quit();
    return;
  }
  // Gives back the list of arguments, so a call with 1 yields `[1]`.
  shell.handle('echo', (_, ...args) => args);
  shell.handle('fail', () => {
    throw new RangeError('CANCELLED: 已取消');
  });
  await shell.app.whenReady();
  serve();
  const window = openWindow();
  window.page.on('load-finished', () => tellTest({ type: 'loaded' }));
  serveTest<AppContext>({ shell, window, browser: await browser, control, notes });
}

void start();
