import type { PersistedEvent } from '@qd/contracts/events.ts';
import { chromium, type Browser, type Page } from 'playwright';
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';
import { chromiumOptions } from '../tools/chromium.ts';
import { openWebApp, signInAddress, type WebApp } from './openWebApp.ts';

// Nobody can read a line that moves. Its place is taken from each frame as it was painted.

let web: WebApp;
let browser: Browser;
let page: Page;
/** Each try has one of its own: what a failed one left in the queue would count. */
let sessionId: string;
let tries = 0;

beforeAll(async () => {
  web = await openWebApp({ withSamples: true, pace: 0.3 });
  // As in the app's own window.
  browser = await chromium.launch({
    ...chromiumOptions,
    ignoreDefaultArgs: ['--hide-scrollbars'],
  });
});
afterAll(async () => {
  await browser.close();
  await web.close();
});

beforeEach(async () => {
  const { session } = web.service.state.sessions.get('s_review')!;
  sessionId = `s_still_${(tries += 1)}`;
  web.service.state.addSession(
    { ...session, session_id: sessionId, title: 'Still' },
    answers(sessionId, 20),
  );
  page = await browser.newPage({
    ...{ locale: 'en', reducedMotion: 'no-preference' },
    viewport: { width: 1280, height: 800 },
  });
  await page.goto(signInAddress(web.url, `/sessions/${sessionId}`));
  await page.getByText('Line 20.12').waitFor();
  return () => page.close();
});

const composer = () => page.getByRole('textbox', { name: 'Message', exact: true });
const button = (name: string) => page.getByRole('button', { name, exact: true });
const rowsInQueue = (count: number) =>
  expect.poll(() => page.locator('.queue-row:not([aria-busy])').count()).toBe(count);

/** As if the user came back to the window, which then looks after the server. */
const comeBack = () =>
  page.evaluate(() => {
    document.dispatchEvent(new Event('visibilitychange'));
    window.dispatchEvent(new Event('focus'));
  });

async function write(text: string): Promise<void> {
  await composer().fill(text);
  await composer().press('Enter');
}

it('moves no line for a reader who has scrolled up, whatever comes and goes around the chat', async () => {
  // Its lines stand over the user's own.
  const [text, field] = await Promise.all([
    page.getByText('Line 20.12').boundingBox(),
    composer().boundingBox(),
  ]);
  expect(text!.x).toBe(field!.x + 16);

  await write('Go on #permission');
  await button('Allow').waitFor();
  await page.getByRole('region', { name: 'Chat' }).hover();
  await page.mouse.wheel(0, -1500);
  await expect.poll(() => page.getByText('Line 19.6').isVisible()).toBe(true);
  const places = await watch('Line 19.6');

  await write('First\nof two');
  await rowsInQueue(1);
  await write('Second');
  await rowsInQueue(2);
  await button('Respond later').click();

  // A banner above the chat.
  const { workspace_id: id = '' } = web.service.state.sessions.get(sessionId)!.session;
  const { switches } = web.service;
  const setServer = (row: object) => switches.put({ table: 'environments', id, row });
  const setSession = (fields: object) => switches.updateSession({ session_id: sessionId, fields });
  const banner = page.locator('.session-status');
  setServer({ state: 'retained', pending_operation: { kind: 'resume' } });
  setSession({ state: 'suspended', suspend_reason: 'expired_stop' });
  await comeBack();
  await banner.waitFor();
  setServer({ state: 'running' });
  setSession({ state: 'waiting_user', suspend_reason: undefined });
  await comeBack();
  await banner.waitFor({ state: 'detached' });

  await page.getByRole('button', { name: /needs your input/i }).click();
  await button('Allow').click();
  await button('Stop this turn').waitFor({ state: 'detached' });
  expect(new Set(await places())).toHaveLength(1);
});

it('moves the end in one direction while messages join the queue', async () => {
  await write('Go on #permission');
  await button('Allow').waitFor();
  // Only now does the page know that messages have to wait.
  await button('Stop this turn').waitFor();
  const places = await watch('Go on #permission');
  await write('First');
  await write('Second');
  await rowsInQueue(2);
  const tops = (await places()).map((place) => Number(place.split(' ')[1]));
  expect(tops.length).toBeGreaterThan(1);
  expect(tops).toEqual(tops.toSorted((one, other) => other - one));
});

/** Follows a line. Returns what gives all its places so far, as `left top`, each once in a row. */
async function watch(text: string): Promise<() => Promise<string[]>> {
  const line = await page.getByText(text, { exact: true }).elementHandle();
  const log = await line!.evaluateHandle((element) => {
    const frames: { time: number; place: string }[] = [];
    function look(): void {
      // What an observer tells first is how the frame was painted.
      const observer = new IntersectionObserver(([entry]) => {
        observer.disconnect();
        const { left, top } = entry!.boundingClientRect;
        const place = `${Math.round(left)} ${Math.round(top)}`;
        if (element.isConnected) frames.push({ time: entry!.time, place });
      });
      observer.observe(element as Element);
      requestAnimationFrame(look);
    }
    look();
    return frames;
  });
  return async () => {
    // On a busy machine several frames are told of at once, in any order.
    const frames = (await log.jsonValue()).toSorted((one, other) => one.time - other.time);
    const places = frames.map(({ place }) => place);
    return places.filter((place, index) => place !== places[index - 1]);
  };
}

/** Turns with twelve lines each. */
function answers(session_id: string, count: number): PersistedEvent[] {
  return Array.from({ length: count }, (_, index) => {
    const turn = index + 1;
    const lines = Array.from({ length: 12 }, (_line, at) => `Line ${turn}.${at + 1}`);
    return [
      ['message', { role: 'user', text: `Question ${turn}`, clientMsgId: `c${turn}` }],
      ['status', { status: 'turn_started', turn }],
      ['message', { role: 'assistant', message_id: `m${turn}`, text: lines.join('\n\n') }],
      ['status', { status: 'turn_completed', turn }],
    ] as const;
  })
    .flat()
    .map(([type, payload], index) => {
      const created_at = new Date(Date.UTC(2026, 0, 1) + index * 1000).toISOString();
      return { session_id, seq: index + 1, type, payload, created_at };
    });
}
