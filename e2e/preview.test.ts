import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Locator, Page } from 'playwright';
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { openWebApp, type WebApp } from './openWebApp.ts';

// What an agent serves, in the panel beside its chat. The day's own way with it is in `workday.test.ts`.
const PROJECT = 'p_status_page';
const CHAT = 'Tell what is down in the page title';

let app: WebApp;
let page: Page;

// Each test has a service of its own: another try must not find the last one's servers and changes.
beforeEach(async () => {
  app = await openWebApp({ withSamples: true, pace: 0.1 });
  onTestFinished(() => app.close());
  page = await app.signIn('/', { locale: 'en', viewport: { width: 1500, height: 800 } });
  await page.getByRole('button', { name: CHAT, exact: true }).click();
  await page.getByRole('button', { name: `Rename chat: ${CHAT}` }).waitFor();
});

const button = (name: string) => page.getByRole('button', { name, exact: true });
/** The development server that is in view. */
const site = () => page.frameLocator('.pv-tab:not([hidden]) > iframe').frameLocator('iframe');
/** A frame that gives way to the next site while a locator looks into it passes for a closed page. */
const shows = (inSite: Locator) => vi.waitFor(() => inSite.waitFor());
async function write(text: string): Promise<void> {
  await page.getByRole('textbox', { name: 'Message' }).fill(text);
  await page.keyboard.press('Enter');
}

it('leads back to the chat by one Escape, however large the site was', async () => {
  await page.keyboard.press('Control+Shift+B');
  await page.getByRole('textbox', { name: 'Address' }).fill('3000');
  await page.keyboard.press('Enter');
  await button('Full screen').click();
  await page.locator('.pv-bar').getByRole('button', { name: 'More' }).click();
  await page.getByRole('menuitem', { name: 'Full-screen preview' }).click();
  await page.getByRole('dialog', { name: 'Full-screen preview' }).waitFor();
  await page.keyboard.press('Escape');
  await page.getByRole('textbox', { name: 'Message' }).waitFor();
  await page.getByRole('textbox', { name: 'Address' }).waitFor();
});

it('sends a note on an element to the agent, and opens it again from the message', async () => {
  await write('Please #serve it');
  await page
    .getByRole('link', { name: /^localhost:\d+$/ })
    .last()
    .click();
  await button('Annotate').click();
  await shows(site().getByText('Search is down'));
  await site().getByText('Search is down').click();
  await page.getByRole('textbox', { name: 'Comment' }).fill('Say since when');
  await page.keyboard.press('Control+Enter');
  await page.keyboard.press('Escape');
  await page.getByText('Click an element to comment').waitFor({ state: 'detached' });

  // With the panel put away, the note still finds its page.
  await button('Hide right panel').click();
  await button('1 annotation').click();
  await button('Edit annotation 1').click();
  const editor = page.getByRole('dialog', { name: 'Edit annotation' });
  await editor.getByRole('textbox').fill('Say since when, and why');
  await editor.getByRole('button', { name: 'Save' }).click();

  await write('As noted');
  const sent = () => {
    const { events } = app.service.state.sessions.get(page.url().split('/').at(-1)!)!;
    return JSON.stringify(events.findLast(({ type }) => type === 'message')?.payload);
  };
  await expect.poll(sent).toContain('Say since when, and why');
  expect(sent()).toContain('"kind":"annotations"');
});

it('gives a hostile site nothing', async () => {
  const hostile = createServer((_request, response) =>
    response.setHeader('content-type', 'text/html').end('<title>Hostile</title><h1>Hello</h1>'),
  );
  await once(hostile.listen(0), 'listening');
  const { port } = hostile.address() as AddressInfo;
  // A new port of the project opens by itself.
  await app.service.switches.listen({ project_id: PROJECT, port });
  await shows(site().getByText('Hello'));

  const address = page.getByRole('textbox', { name: 'Address' });
  const frameOf = (test: (url: URL) => boolean) =>
    page.frames().find((frame) => frame.url() !== 'about:blank' && test(new URL(frame.url())))!;
  const attempts = {
    interface: 'top.document.title',
    embedder: 'top.localStorage.length',
    session: `(await fetch('${app.url}auth/v1/session', { credentials: 'include' })).json()`,
    service: `(await fetch('${app.service.url}/healthz')).text()`,
    newToken: `(await fetch('${app.url}auth/v1/refresh', { method: 'POST' })).text()`,
  };
  const tryAll = (frame: ReturnType<typeof frameOf>) =>
    Promise.all(
      Object.entries(attempts).map(async ([name, code]) => {
        const attempt = `(async () => ${code})().then(() => 'reached', () => 'refused')`;
        return [name, await frame.evaluate(attempt)];
      }),
    );
  const refused = Object.keys(attempts).map((name) => [name, 'refused']);

  // As a development server of the project, and as a site of its own on this machine.
  expect(
    await tryAll(frameOf(({ host, pathname }) => host.startsWith(`${port}-`) && pathname === '/')),
  ).toEqual(refused);
  await address.fill(`http://site.localhost:${port}/`);
  await address.press('Enter');
  await shows(page.frameLocator('iframe[title*="site.localhost"]').getByText('Hello'));
  const outside = frameOf(({ hostname }) => hostname === 'site.localhost');
  expect(await tryAll(outside)).toEqual(refused);
  await expect(outside.evaluate(`top.location = 'about:blank'`)).rejects.toThrow();

  // The interface itself is no site to preview.
  await address.fill(app.url);
  await address.press('Enter');
  await page.getByText('Can’t connect').waitFor();
  expect(page.frames().filter((frame) => frame.url().startsWith(app.url))).toHaveLength(1);
  hostile.close().closeAllConnections();
});

it('leads from a preview link to the site, and shares it until the share is revoked', async () => {
  await write('Please #serve it');
  await button('Preview').last().click();
  await shows(site().getByText('Search is down'));

  // Whoever has the link needs no account.
  const stranger = await app.browser.newPage();
  const seenByStranger = async (url: string) => {
    await stranger.goto(url);
    return stranger.getByText('Search is down').isVisible();
  };
  await page.goto(`${app.url}#/projects/${PROJECT}`);
  const share = page.getByRole('button', { name: /^Share port/ }).first();
  const port = /\d+/.exec((await share.getAttribute('aria-label'))!)![0];
  await share.click();
  await button('Create link').click();
  const link = await page.getByRole('textbox', { name: 'Share link' }).inputValue();
  expect(await seenByStranger(link)).toBe(true);

  await button('Done').click();
  await button('My shares').click();
  page.once('dialog', (question) => question.accept());
  await button('Revoke').click();
  await page.getByText('Revoked', { exact: true }).waitFor();
  expect(await seenByStranger(link)).toBe(false);
  await stranger.close();

  await page.goto(`${app.url}p/${PROJECT}/preview?port=${port}`);
  await page.getByText('Search is down').waitFor();
  expect(new URL(page.url()).host).not.toBe(new URL(app.url).host);
});
