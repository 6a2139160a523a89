import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { startLocalService, type LocalService } from '@qd/local-service';
import { createTestClient } from '@qd/local-service/testing/client.ts';
import { chromium, type Browser, type Page } from 'playwright';
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { chromiumOptions } from '../tools/chromium.ts';

// The page that the service puts around a previewed site, as the app's panel embeds it.
const PROJECT = 'p_status_page';
const SANDBOX =
  'allow-scripts allow-forms allow-same-origin allow-popups allow-modals allow-downloads';

const PAGES: Record<string, string> = {
  '/': `<title>Start</title><h1 id="top">Hello <b>there</b></h1>
    <a href="/next?a=1">Next</a> <a href="/next" target="_blank">Window</a>
    <a href="https://example.test/x" target="_blank">Outside</a>
    <button onclick="history.pushState(0, '', '/pushed'); document.title = 'Pushed'">Push</button>
    <div style="height: 3000px"></div><p class="far">Far <i>down</i></p><p>Last</p>`,
  '/next?a=1': '<title>Next</title><p>The next page</p>',
  '/broken': '<title>Broken</title>',
};

const site = createServer(({ url = '' }, response) => {
  if (url === '/closed') response.setHeader('x-frame-options', 'DENY');
  response.writeHead(url === '/broken' ? 500 : 200, { 'content-type': 'text/html' });
  response.end(PAGES[url] ?? '');
});
const embedder = createServer((_request, response) => response.end('<!doctype html><body>'));
let service: LocalService;
let browser: Browser;
let page: Page;
let port: number;

beforeAll(async () => {
  service = await startLocalService({ withSamples: true });
  await Promise.all([site, embedder].map((server) => once(server.listen(0), 'listening')));
  port = (site.address() as AddressInfo).port;
  await service.switches.listen({ project_id: PROJECT, port });
  browser = await chromium.launch(chromiumOptions);
});
afterAll(async () => {
  await browser.close();
  for (const server of [site, embedder]) server.close().closeAllConnections();
  await service.close();
});
beforeEach(async () => {
  page = await browser.newPage();
  return () => page.close();
});

/** Embeds the site like the panel does. */
async function open(path = '/') {
  const client = await createTestClient(service);
  const { url } = await client.call('preview.OpenSite', {
    project_id: PROJECT,
    port,
    path,
    frame: true,
  });
  await page.goto(`http://localhost:${(embedder.address() as AddressInfo).port}`);
  await page.evaluate(
    ([address, sandbox]) => {
      const heard: unknown[] = [];
      Object.assign(globalThis, { heard });
      addEventListener('message', ({ data, origin }) => {
        const { type, v, ...message } = data;
        if (type === 'qd-preview' && v === 1 && origin === new URL(address!).origin) {
          heard.push(message);
        }
      });
      const frame = document.createElement('iframe');
      frame.setAttribute('sandbox', sandbox!);
      frame.referrerPolicy = 'no-referrer';
      frame.style.cssText = 'width: 600px; height: 400px; border: 0';
      frame.src = address!;
      document.body.style.margin = '0';
      document.body.append(frame);
    },
    [url, SANDBOX],
  );
  const shell = page.frameLocator('iframe');
  return { shell, site: shell.frameLocator('iframe') };
}

const heard = () => page.evaluate('heard') as Promise<{ kind: string; [field: string]: unknown }[]>;
const hear = (message: object) =>
  vi.waitFor(async () => expect(await heard()).toContainEqual(message));
const send = (kind: string, fields: object) =>
  page.evaluate(
    (message) => frames[0]!.postMessage({ type: 'qd-preview', v: 1, ...message }, '*'),
    { kind, ...fields },
  );
const at = (path: string, title: string) => ({ kind: 'location', path, title, annotatable: true });

it('follows the site through its pages, and leaves new windows to the panel', async () => {
  const { site: shown } = await open();
  await hear(at('/', 'Start'));
  expect((await heard())[0]).toEqual({ kind: 'status', status: 'ok' });

  await shown.getByText('Push').click();
  await hear(at('/pushed', 'Pushed'));
  await shown.getByText('Window').click();
  await hear({ kind: 'open_window', path: '/next' });
  await shown.getByText('Outside').click();
  await hear({ kind: 'open_window', url: 'https://example.test/x' });
  await shown.getByText('Next').click();
  await hear(at('/next?a=1', 'Next'));
  await page.keyboard.press('Escape');
  await hear({ kind: 'key', key: 'Escape' });

  await send('navigate', { path: '/#top' });
  await hear(at('/#top', 'Start'));
  expect(page.context().pages()).toEqual([page]);
});

it.each([
  { path: '/broken', status: 'upstream_error', http_status: 500 },
  { path: '/closed', status: 'frame_blocked', frame_policy: 'X-Frame-Options: DENY' },
])('reports what keeps $path from showing: $status', async ({ path, ...fields }) => {
  await open(path);
  await hear({ kind: 'status', ...fields });
});

it('lets the user point at elements, and keeps the notes’ marks beside them', async () => {
  const { shell, site: shown } = await open();
  await hear(at('/', 'Start'));
  await send('annotate', { on: true });
  await shown.locator('b').click();
  const pick = (await vi.waitFor(async () => {
    const found = (await heard()).find(({ kind }) => kind === 'annotate_pick');
    expect(found).toBeDefined();
    return found;
  }))!;
  expect(pick).toMatchObject({ selector: '#top>b', path: '/', label: 'b', snippet: 'there' });
  const box = (await shown.locator('b').boundingBox())!;
  expect(pick.rect).toEqual({ x: box.x, y: box.y, w: box.width, h: box.height });

  // A picked link opens nothing, until the mode ends.
  await shown.getByText('Next').click();
  await send('annotate', { on: false });

  await send('annotate_marks', {
    marks: [
      { n: 7, selector: 'p.far' },
      { n: 8, selector: '???' },
    ],
  });
  await send('annotate_focus', { selector: 'p.far' });
  await hear(expect.objectContaining({ kind: 'annotate_rect', selector: 'p.far' }));
  await shell.getByRole('button', { name: '7' }).click();
  await hear({ kind: 'annotate_mark', n: 7 });
  await send('annotate_focus', { selector: '#gone' });
  await hear({ kind: 'annotate_rect', selector: '#gone' });
  expect(await heard()).not.toContainEqual(expect.objectContaining({ title: 'Next' }));
});

it('gives the site neither the embedding page nor the service', async () => {
  await open();
  await hear(at('/', 'Start'));
  const reach = (expression: string) =>
    page
      .frames()[2]!
      .evaluate(`(async () => ${expression})().then(() => 'reached', () => 'refused')`);
  expect(await reach('top.document.title')).toBe('refused');
  expect(await reach(`(await fetch('${service.url}/v1/me')).text()`)).toBe('refused');
  await expect(page.frames()[2]!.evaluate(`top.location = 'about:blank'`)).rejects.toThrow();
});
