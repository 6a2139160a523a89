import type { Page } from 'playwright';
import { openWebApp } from '../e2e/openWebApp.ts';
import { build } from '../tools/build.ts';
import { atShare, type Figure, figures } from './figure.ts';
import { CHAT_PAGE_LIMITS } from './limits.ts';
import { sessionEvents } from './timelineView/sessionEvents.ts';

/**
 * The whole page of a chat: how typing feels while the agent writes, how soon a request stands in the
 * dock, and going back to a chat.
 */

const ROUNDS = 5;
const ROW_COUNT = 50_000;
const LETTERS = 60;
/** The agent thinks first. */
const WRITES_AFTER_MS = 2500;

export default async function measureChatPage(): Promise<Figure[]> {
  await build(['web']);
  const app = await openWebApp({ withSamples: true });
  const { session } = app.service.state.sessions.get('s_review')!;
  const long = { ...session, session_id: 's_long', title: 'Long' };
  app.service.state.addSession(long, sessionEvents(long.session_id, ROW_COUNT));
  try {
    const page = await app.signIn('/', { locale: 'en', viewport: { width: 1280, height: 900 } });
    await page.addInitScript(noteRequests);
    await page.reload();
    await openWhole(page, long.session_id);

    const letter: number[] = [];
    const longWord: number[] = [];
    const request: number[] = [];
    const reopen: number[] = [];
    while (letter.length < ROUNDS) {
      letter.push(await typeBesideAnswer(page, ''));
      longWord.push(await typeBesideAnswer(page, 'a'.repeat(30_000)));
      request.push(await askInDock(page));
      await page.evaluate(goTo, session.session_id);
      reopen.push(await page.evaluate(goTo, long.session_id));
    }
    return figures(`${ROW_COUNT} rows`, CHAT_PAGE_LIMITS, { letter, longWord, request, reopen });
  } finally {
    await app.close();
  }
}

/** Copying a chat loads all of it. */
async function openWhole(page: Page, sessionId: string): Promise<void> {
  await page.getByRole('textbox', { name: 'Message' }).waitFor();
  await page.evaluate(goTo, sessionId);
  await page.keyboard.press('Control+Alt+Shift+C');
  await page.getByText('Copied as Markdown').waitFor({ timeout: 300_000 });
}

/** The 95th percentile of the page's work for one more letter. */
async function typeBesideAnswer(page: Page, text: string): Promise<number> {
  const composer = page.getByRole('textbox', { name: 'Message' });
  await composer.fill('#markdown');
  await composer.press('Enter');
  await page.waitForTimeout(WRITES_AFTER_MS);
  await composer.fill(text);
  const times = await page.evaluate(typeLetters, LETTERS);
  await composer.fill('');
  await page.getByRole('button', { name: 'Stop this turn' }).waitFor({ state: 'detached' });
  return atShare(times, 0.95);
}

/** How long after its event a request stands in the dock. The user then denies it. */
async function askInDock(page: Page): Promise<number> {
  const composer = page.getByRole('textbox', { name: 'Message' });
  await composer.fill('#permission');
  await composer.press('Enter');
  const ms = await page.evaluate(untilInDock);
  // A request that has only just come takes no click.
  await page.waitForTimeout(1000);
  await page.locator('[data-cu-dock]').getByRole('button', { name: 'Deny', exact: true }).click();
  await page.getByRole('button', { name: 'Stop this turn' }).waitFor({ state: 'detached' });
  return ms;
}

/** Runs before the page's scripts: notes when the last request came over the socket. */
function noteRequests(): void {
  window.WebSocket = class extends WebSocket {
    constructor(url: string | URL, protocols?: string | string[]) {
      super(url, protocols);
      this.addEventListener('message', ({ data }) => {
        if (String(data).includes('"approval_id":')) window.requestedMs = performance.now();
      });
    }
  };
}

/** Runs in the page. */
async function untilInDock(): Promise<number> {
  const nextFrame = () => new Promise(requestAnimationFrame);
  while (!document.querySelector('[data-cu-dock] button')) await nextFrame();
  // Painted at the end of this frame.
  await new Promise((resolve) => void setTimeout(resolve));
  return performance.now() - window.requestedMs;
}

/** Runs in the page: how long it works for each letter until that is painted. */
async function typeLetters(count: number): Promise<number[]> {
  const frameWork = () =>
    new Promise<number>((resolve) => {
      requestAnimationFrame(() => {
        const startMs = performance.now();
        const { port1, port2 } = new MessageChannel();
        port1.onmessage = () => resolve(performance.now() - startMs);
        port2.postMessage(null);
      });
    });
  const times: number[] = [];
  while (times.length < count) {
    const startMs = performance.now();
    document.execCommand('insertText', false, 'a');
    // React draws in a microtask of its own.
    await Promise.resolve();
    const scriptMs = performance.now() - startMs;
    times.push(scriptMs + (await frameWork()));
  }
  return times;
}

/** Runs in the page: how long it takes until the end of a chat shows. */
async function goTo(sessionId: string): Promise<number> {
  const startMs = performance.now();
  window.location.hash = `#/sessions/${sessionId}`;
  const isAtEnd = () => {
    const list = document.querySelector(`[data-timeline="${sessionId}"]`);
    if (!list?.querySelector('.tl-item')) return false;
    return list.scrollHeight - list.scrollTop - list.clientHeight <= 1;
  };
  while (!isAtEnd()) await new Promise(requestAnimationFrame);
  return performance.now() - startMs;
}

declare global {
  interface Window {
    requestedMs: number;
  }
}
