import { fork } from 'node:child_process';
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import http from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import type { KelvaneToken } from '@qd/core/platform/auth.ts';
import { startLocalService, type LocalService } from '@qd/local-service';
import type { Connection } from '@qd/local-service/realtime/socketServer.ts';
import { createTestClient } from '@qd/local-service/testing/client.ts';
import { chromium, type Browser } from 'playwright';
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { chromiumOptions } from '../tools/chromium.ts';
import type { AppContext } from './desktop-app/main.ts';
import { expectGate as expectGateOf, signIn, signInQuickly } from './desktop-app/signIn.ts';
import { type RemoteApp, startRemoteApp } from './remote-app/start.ts';

const PROGRAM = path.join(import.meta.dirname, 'desktop-app/main.ts');

let serviceFolder: string;
let service: LocalService;
let systemBrowser: Browser;
beforeAll(async () => {
  serviceFolder = await mkdtemp(path.join(tmpdir(), 'qd-service-'));
  await startService();
  systemBrowser = await chromium.launch(chromiumOptions);
});
afterAll(async () => {
  await Promise.all([service.close(), systemBrowser.close()]);
  await rm(serviceFolder, { recursive: true, force: true });
});

async function startService(port?: number): Promise<void> {
  const options = { folder: serviceFolder, withSamples: true, log: () => {} };
  service = await startLocalService({ ...options, port });
}

let userData: string;
let app: RemoteApp<AppContext>;
beforeEach(async () => {
  userData = await mkdtemp(path.join(tmpdir(), 'qd-desktop-'));
});
afterEach(async () => {
  await app.stop();
  await rm(userData, { recursive: true, force: true });
});

const env = () => ({ QD_LOCAL_SERVICE: service.url, LC_ALL: 'en_US.UTF-8' });

async function startApp(more: NodeJS.ProcessEnv = {}): Promise<void> {
  app = await startRemoteApp({ program: PROGRAM, args: [userData], env: { ...env(), ...more } });
}

const opened = () => app.run((context) => context.opened.splice(0));

const expectGate = (isThere: boolean) => expectGateOf(app, isThere);

const pageText = () => app.evaluate('document.body.innerText');

/** What the page shows contains this text. */
const expectText = (text: string): Promise<void> =>
  vi.waitFor(async () => expect(await pageText()).toContain(text));

/** The interface's realtime connection: another one than before, if there was one. */
async function nextConnection(last?: Connection): Promise<Connection> {
  const next = () => [...service.sockets.connections].find((connection) => connection !== last);
  return vi.waitUntil(next);
}

/** Opens the command menu by real key presses. The interface listens once it is connected. */
async function openCommandMenu(): Promise<void> {
  await app.run(async ({ control }) => {
    const page = await control('https://bundle.invalid/');
    const keys = { modifiers: 2 + 8, key: 'P', code: 'KeyP', windowsVirtualKeyCode: 80 };
    await page.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...keys });
    await page.send('Input.dispatchKeyEvent', { type: 'keyUp', ...keys });
  });
  await expectText('Toggle sidebar');
}

async function quit(): Promise<void> {
  await app.run(({ shell }) => shell.app.quit());
  expect(await app.exited).toBe(0);
}

it('lives through a user’s day: sign-in, a link, a restart, sign-out', async () => {
  await startApp();
  await signIn(app, systemBrowser);
  const token = (await app.evaluate(`qdDesktop.invoke('auth:getToken')`)) as KelvaneToken;
  const headers = JSON.stringify({ authorization: `Bearer ${token.access_token}` });
  const me = `fetch('/api/v1/me', { headers: ${headers} }).then((answer) => answer.json())`;
  expect(await app.evaluate(me)).toMatchObject({ user_id: token.user_id });

  const second = fork(PROGRAM, [userData, 'tolvenar://session/s-linked'], {
    env: { ...process.env, ...env() },
    execArgv: [],
  });
  expect(await new Promise((resolve) => second.on('exit', resolve))).toBe(0);
  await vi.waitFor(async () =>
    expect(await app.evaluate('location.hash')).toBe('#/sessions/s-linked'),
  );

  await quit();
  await startApp();
  expect(await app.evaluate(`qdDesktop.invoke('auth:isSignedIn')`)).toBe(true);
  await expectGate(false);
  await app.evaluate(`qdDesktop.invoke('auth:signOut')`);
  await expectGate(true);
  await quit();

  const log = await readFile(path.join(userData, 'logs/main.log'), 'utf8');
  expect(log).toContain('[auth] 用户退出登录');
  // Every token, code and key is long, and nothing else in these lines.
  expect(log).not.toMatch(/[\w-]{30}|cookie|bearer/i);
});

it('goes on by itself when the service is back', async () => {
  await startApp();
  await signInQuickly(app);
  await nextConnection();
  await openCommandMenu();
  const port = Number(new URL(service.url).port);
  const failure = 'Network connection failed';
  await service.close();
  try {
    await app.evaluate('location.reload()');
    // In place of the page, or within it when the last visit was kept in time.
    await expectText(failure);
  } finally {
    await startService(port);
  }
  const connection = await nextConnection();
  await vi.waitFor(async () => expect(await pageText()).not.toContain(failure));
  service.switches.cutSockets();
  await nextConnection(connection);
  await openCommandMenu();
});

it('gives a hostile page nothing, wherever it tries', async () => {
  const requests: string[] = [];
  const site = http.createServer(({ url = '' }, response) => {
    requests.push(url);
    response.setHeader('content-type', 'text/html').end('<title>Hostile</title>');
  });
  await new Promise<void>((resolve) => site.listen(0, '127.0.0.1', resolve));
  const { port } = site.address() as AddressInfo;
  // Not by the name under which the service runs, whose other ports count as its own.
  const siteUrl = `http://localhost:${port}`;
  const reached = `(async () => {
    const found = 'qdDesktop' in window ? ['bridge'] : [];
    for (const file of ['index.html', 'api/healthz']) {
      const address = 'https://bundle.invalid/' + file;
      await fetch(address, { mode: 'no-cors' }).then(() => found.push(file), () => {});
    }
    return found;
  })()`;

  // In a view of the built-in browser.
  await startApp();
  await expectGate(true);
  const bounds = { x: 0, y: 0, width: 300, height: 200 };
  const tab = JSON.stringify({ tabId: 't', url: `${siteUrl}/view`, bounds });
  await app.evaluate(`qdDesktop.invoke('preview:show', ${tab})`);
  await vi.waitFor(async () => expect(await app.evaluate(reached, siteUrl)).toEqual([]));
  // The service stands on this machine, like the site, and would sign anybody in.
  const askService = `fetch('${service.url}/healthz').then(() => 'answered', () => 'refused')`;
  expect(await app.evaluate(askService, siteUrl)).toBe('refused');
  await app.evaluate(`for (const n of [1, 2, 3]) open('https://a.test/' + n); 0`, siteUrl);
  await app.evaluate(`location = 'file:///etc/passwd'; 0`, siteUrl);
  await app.evaluate(`location = 'https://bundle.invalid/'; 0`, siteUrl);
  await vi.waitFor(async () => expect(await opened()).toEqual(['https://a.test/1']));
  expect(await app.evaluate('document.title', siteUrl)).toBe('Hostile');

  // In a frame of the interface, which the service's own pages may be, but no page they lead to.
  const frame = (url: string) => `new Promise((resolve) => {
    const frame = document.createElement('iframe');
    frame.src = ${JSON.stringify(url)};
    frame.onload = resolve;
    document.body.append(frame);
    setTimeout(resolve, 3000);
  })`;
  const redirect = new URLSearchParams({
    client_id: 'tolvenar-desktop',
    code_challenge: 'x',
    code_challenge_method: 'S256',
    redirect_uri: `http://127.0.0.1:${port}/framed`,
    decision: 'continue',
  });
  await app.evaluate(frame(`${service.url}/console/desktop-auth/done`));
  await vi.waitFor(async () => expect(await app.evaluate(reached, service.url)).toEqual([]));
  await app.evaluate(frame(`${service.url}/console/desktop-auth?${redirect}`));
  await app.evaluate(frame(`${siteUrl}/framed`));

  // In place of the interface.
  await app.evaluate(`location = ${JSON.stringify(`${siteUrl}/main`)}; 0`);
  await vi.waitFor(async () => expect(await opened()).toEqual([`${siteUrl}/main`]));
  expect(await app.evaluate('typeof qdDesktop')).toBe('object');
  expect(requests.filter((url) => url !== '/favicon.ico')).toEqual(['/view']);
  site.close();
});

it('shows in a frame what the preview gateway hands out', async () => {
  await startApp();
  const client = await createTestClient(service);
  const site = { project_id: 'p_status_page', port: 9, frame: true };
  const { url } = await client.call('preview.OpenSite', site);
  // Nothing listens there, and the framed page says so to the window.
  const heard = app.evaluate(`new Promise((resolve) => {
    addEventListener('message', ({ origin, data }) => {
      if (data.status === 'unreachable') resolve(origin);
    });
    const frame = document.createElement('iframe');
    frame.src = ${JSON.stringify(url)};
    document.body.append(frame);
  })`);
  expect(await heard).toBe(new URL(url).origin);
});

it('shows in its panel what agents serve, and other sites', async () => {
  await startApp();
  const client = await createTestClient(service);
  await signInQuickly(app);
  await nextConnection();
  await app.evaluate(`location.hash = '#/sessions/s_outage'`);
  const message = { session_id: 's_outage', clientMsgId: 'serve', text: '#serve' };
  await client.call('session.SendMessage', message);
  const link = `[...document.querySelectorAll('a')].find((link) => /^localhost:/.test(link.innerText))`;
  await vi.waitFor(async () => {
    await app.evaluate(`${link}.click()`);
  });

  const frame = `document.querySelector('.pv-tab iframe')`;
  await vi.waitFor(async () => {
    const { origin } = new URL((await app.evaluate(`${frame}.src`)) as string);
    const text = `document.querySelector('iframe').contentDocument.body.innerText`;
    expect(await app.evaluate(text, origin)).toContain('Search is down');
  });

  // A site from elsewhere gets a view of its own, over the page.
  const site = http.createServer((_request, response) => {
    response.setHeader('content-type', 'text/html').end('<title>Elsewhere</title>');
  });
  await new Promise<void>((resolve) => site.listen(0, '127.0.0.1', resolve));
  const siteUrl = `http://site.localhost:${(site.address() as AddressInfo).port}`;
  await app.evaluate(`document.querySelector('.pv-ad input').focus()`);
  await app.run(async ({ control }, url) => {
    const page = await control('https://bundle.invalid/');
    await page.send('Input.insertText', { text: url });
    const enter = { key: 'Enter', code: 'Enter', windowsVirtualKeyCode: 13 };
    await page.send('Input.dispatchKeyEvent', { type: 'keyDown', text: '\r', ...enter });
    await page.send('Input.dispatchKeyEvent', { type: 'keyUp', ...enter });
  }, siteUrl);
  await vi.waitFor(async () =>
    expect(await app.evaluate('document.title', siteUrl)).toBe('Elsewhere'),
  );

  // It would cover a menu, so a picture takes its place.
  const picture = `document.querySelector('.pv-native img')?.src.slice(0, 15)`;
  await app.evaluate(`document.querySelector('.pv-bar [aria-haspopup=menu]').click()`);
  await vi.waitFor(async () => expect(await app.evaluate(picture)).toBe('data:image/jpeg'));
  await app.evaluate(`document.querySelector('.pv-bar [aria-haspopup=menu]').click()`);
  await vi.waitFor(async () => expect(await app.evaluate(picture)).toBeUndefined());
  site.close();
});

it.runIf(process.platform === 'linux')(
  'makes a project of a folder that the user picks, and sends a file that the user shows',
  async () => {
    const at = (name: string) => path.join(userData, name);
    // In place of the desktop's dialog for folders and its file manager.
    const tools = { zenity: `echo ${at('harvest')}`, 'xdg-open': `echo "$1" > ${at('shown')}` };
    for (const folder of ['bin', 'harvest']) await mkdir(at(folder));
    for (const [name, command] of Object.entries(tools)) {
      await writeFile(at(`bin/${name}`), `#!/bin/sh\n${command}\n`, { mode: 0o755 });
    }
    await writeFile(at('harvest/plan.md'), '# Plan');
    await startApp({
      PATH: `${at('bin')}:${process.env.PATH}`,
      DBUS_SESSION_BUS_ADDRESS: 'unix:path=/nowhere',
      QD_HELPER_BIN: path.join(import.meta.dirname, '../apps/cloud-helper/bin/cloud-helper'),
    });
    await signInQuickly(app);

    const press = (name: string, url?: string) =>
      vi.waitFor(async () => {
        const button = `[...document.querySelectorAll('button')].findLast((button) =>
          !button.disabled && [button.ariaLabel, button.innerText.trim()].includes('${name}'))`;
        await app.evaluate(`${button}.click()`, url);
      });
    await press('New local project');
    await press('Add');
    await press('Add', 'isolated-app://');
    await press('Create project');
    const address = /^#\/new\/(p_.+)$/;
    await vi.waitFor(async () => expect(await app.evaluate('location.hash')).toMatch(address));
    const [, projectId] = address.exec((await app.evaluate('location.hash')) as string)!;
    const reveal = `qdDesktop.invoke('projects:revealLocalFolder', { projectId: '${projectId}' })`;
    await app.evaluate(reveal);
    await vi.waitFor(async () => expect(await readFile(at('shown'), 'utf8')).toContain(userData));

    await app.evaluate(`{
      const input = document.createElement('input');
      input.type = 'file';
      input.id = 'shown';
      document.body.append(input);
    }`);
    await app.run(async ({ control }, file: string) => {
      const page = await control('https://bundle.invalid/');
      const expression = `document.querySelector('#shown')`;
      const { result } = await page.send('Runtime.evaluate', { expression });
      await page.send('DOM.setFileInputFiles', { files: [file], objectId: result.objectId });
    }, at('harvest/plan.md'));
    const create = JSON.stringify({
      session_id: 's_outage',
      kind: 'attached_file',
      size: 6,
      name: 'a',
    });
    const upload = (file: string) => `qdDesktop.invoke('files:upload', {
      id: 'u1', path: ${file}, create: ${create} })`;
    const sent =
      await app.evaluate(`qdDesktop.pathForFile(document.querySelector('#shown').files[0])
      .then((path) => ${upload('path')})`);
    expect(sent).toMatchObject({ ok: true, status: 200 });
    await expect(app.evaluate(upload(`'/etc/hostname'`))).rejects.toThrow('outside the folders');
  },
);
