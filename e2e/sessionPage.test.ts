/*
 * Plays a user of the chat page in a browser and compares what the page shows with the texts the
 * service has stored. One app and its service serve the whole run, while each test signs in on a
 * page of its own, so chats and server rows outlive the test that made them. The tests change the
 * world from outside, by writing a server's row, cutting sockets or going offline, and then wait
 * for the page to follow.
 */
import type { Page } from 'playwright';
import { afterAll, beforeAll, beforeEach, expect, it, onTestFinished } from 'vitest';
import { startChat, storedTexts } from './chats.ts';
import { openWebApp, type WebApp } from './openWebApp.ts';

// Whatever the server, the connection and the page do meanwhile: what the user sends arrives, once.

let app: WebApp;
let page: Page;

beforeAll(async () => {
  app = await openWebApp({ withSamples: true, pace: 0.3 });
});
afterAll(() => app.close());

beforeEach(async () => {
  page = await app.signIn('/', { locale: 'en', viewport: { width: 1280, height: 800 } });
  return () => page.close();
});

/**
 * Looked up at each call, because `page` is a new one for each test and not yet set when the
 * module loads.
 */
const composer = () => page.getByRole('textbox', { name: 'Message' });
async function write(text: string): Promise<void> {
  await composer().fill(text);
  await composer().press('Enter');
}
/**
 * Moves within the loaded page: only the hash changes, so what the page holds in memory survives,
 * unlike with `page.reload()`.
 */
const goTo = (hash: string) => page.evaluate((to) => window.location.assign(to), hash);

const stored = (sessionId: string) => storedTexts(app.service, sessionId);

/** Until the page knows how the cloud server is now, not how it was at the last visit. */
async function reloadWithServer(): Promise<void> {
  // Listening starts before the reload, or a quick answer could pass unnoticed. `finished()` then
  // waits for the body, as the response itself is there once its headers are.
  const answer = page.waitForResponse((response) => response.url().endsWith('/environment'));
  await page.reload();
  await (await answer).finished();
  // By then it has drawn what it has got.
  await page.evaluate(() => new Promise((resolve) => requestIdleCallback(resolve)));
}

it('answers the first message, and lets the user go on by keyboard alone', async () => {
  const id = await startChat(page, 'Say hello');
  await page.getByText('Got it: “Say hello”').waitFor();
  // Typed at whatever has the focus: the text only reaches the chat if the composer has it without
  // a click.
  await page.keyboard.type('And once more');
  await page.keyboard.press('Enter');
  await page.getByText('Got it: “And once more”').waitFor();
  await expect.poll(() => page.getByRole('button', { name: 'Send' }).count()).toBe(1);

  // Back to the last message, which is then answered anew.
  await page.keyboard.press('ArrowUp');
  await page.getByRole('textbox', { name: 'Edit message' }).waitFor();
  await page.keyboard.type('!');
  await page.keyboard.press('Enter');
  await page.getByText('Got it: “And once more!”').waitFor();
  // The edit adds a third text and leaves the second in place. The mark landed at its end, so the
  // caret stood there.
  expect(stored(id)).toEqual(['Say hello', 'And once more', 'And once more!']);

  // What was typed a moment ago outlives the page.
  await composer().press('a');
  await page.reload();
  await expect.poll(() => composer().inputValue()).toBe('a');
});

it('sends what was written while the server slept, whatever page is open by then', async () => {
  const first = await startChat(page, 'First chat');
  await page.getByText('Got it').waitFor();
  const { workspace_id: id = '' } = app.service.state.sessions.get(first)!.session;
  // Writes the row of the first chat's server. The second chat's messages wait for it as well, as
  // the checks below show.
  const putServer = (row: object) => app.service.switches.put({ table: 'environments', id, row });
  // Registered before the first change, so the shared server runs again for the next tests even if
  // this one fails halfway.
  onTestFinished(() => putServer({ state: 'running' }));
  const pending_operation = { kind: 'resume', started_at: new Date().toISOString() };
  await goTo('#/');
  await page.getByPlaceholder('Do anything').waitFor();
  const second = await startChat(page, 'Second chat');
  await page.getByText('Got it').waitFor();

  // Nobody wakes it: the words stay where they are, also for the next page.
  putServer({ state: 'retained' });
  await reloadWithServer();
  await write('When you are awake');
  await page.getByRole('dialog', { name: 'Restoring your cloud server' }).waitFor();
  await page.keyboard.press('Escape');
  // With an operation under way the page no longer asks by a dialog but holds the message and
  // shows that the server is waking.
  putServer({ state: 'retained', pending_operation });
  await reloadWithServer();
  await expect.poll(() => composer().inputValue()).toBe('When you are awake');

  // It wakes up, and the user looks at another chat meanwhile.
  await composer().press('Enter');
  await page.getByText('Wake environment').waitFor();
  await write('One is enough');
  await page.getByText('A message is waiting for the cloud server').waitFor();
  expect(await composer().inputValue()).toBe('One is enough');
  await goTo(`#/sessions/${first}`);
  await page.getByRole('button', { name: 'Rename chat: First chat' }).waitFor();
  expect(stored(second)).toEqual(['Second chat']);
  putServer({ state: 'running' });
  await expect.poll(() => stored(second)).toHaveLength(2);

  // A page that is loaded anew goes on waiting.
  putServer({ state: 'retained', pending_operation });
  await reloadWithServer();
  await write('Through a reload');
  await page.getByText('Wake environment').waitFor();
  await page.reload();
  await page.getByText('Wake environment').waitFor();
  putServer({ state: 'running' });
  await expect.poll(() => stored(first)).toEqual(['First chat', 'Through a reload']);
  // `One is enough` is absent: it was held back while another message waited and never left the
  // composer. The waiting one arrived once, despite the later reloads and the second wake-up.
  expect(stored(second)).toEqual(['Second chat', 'When you are awake']);
});

it('keeps the order of a queue through a lost connection', async () => {
  const id = await startChat(page, 'Ask me first #permission');
  // Until the request is denied the turn stays open, so what is written meanwhile queues up
  // instead of being answered.
  const deny = page.locator('[data-cu-dock]').getByRole('button', { name: 'Deny', exact: true });
  await deny.waitFor();
  await write('One');
  await page.getByRole('button', { name: 'Steer' }).first().waitFor();

  // Offline comes before the cut, or the page could connect again in between.
  await page.context().setOffline(true);
  app.service.switches.cutSockets();
  await write('Two');
  await page.getByRole('button', { name: 'Retry' }).first().waitFor();
  // It goes out by itself once the line is back.
  await page.context().setOffline(false);
  await expect.poll(() => page.locator('.queue-row').count()).toBe(2);
  await write('Three');
  await expect.poll(() => page.locator('.queue-row').count()).toBe(3);

  await deny.click();
  await page.getByText('Got it: “Three”').waitFor();
  expect(stored(id)).toEqual(['Ask me first #permission', 'One', 'Two', 'Three']);
  await expect.poll(() => page.locator('.queue-row').count()).toBe(0);
});

it('leads to a task with another agent, whatever the last one ran with', async () => {
  await startChat(page, 'Say hello');
  await page.getByRole('button', { name: 'Move the trails to a database', exact: true }).click();
  await page.getByRole('button', { name: 'Rename chat: Move the trails to a database' }).waitFor();
  await page.getByRole('button', { name: /^Agent and model: Claude Code/ }).click();
  await page.getByRole('menuitem', { name: 'New task with another harness' }).click();
  await page.waitForURL('**/#/new/p_trail_notes');
  await page.getByRole('button', { name: /^Agent and model: Codex/ }).waitFor();
});
