import type { Page } from 'playwright';
import { openWebApp } from '../e2e/openWebApp.ts';
import { build } from '../tools/build.ts';
import { byName, type Figure, figures } from './figure.ts';
import { FULL_ACCOUNT_LIMITS } from './limits.ts';

/**
 * How long after a key or a click the user sees what it has done, in the whole app: an account with
 * 200 projects and 4,000 chats has to feel like one that is nearly empty.
 */

const CHATS = 4000;
const ROUNDS = 9;
/** Menus and notices have come to rest. */
const REST_MS = 300;

const CHAT = '[data-sid="s_local"]';

export default async function measureFullAccount(): Promise<Figure[]> {
  await build(['web']);
  const app = await openWebApp({ withSamples: true });
  const { switches } = app.service;
  switches.addManyChats({ chats: CHATS });
  switches.updateSession({ session_id: 's_local', fields: { title: 'Zebra' } });
  try {
    const page = await app.signIn('/', { locale: 'en', viewport: { width: 1280, height: 800 } });
    await page.locator(CHAT).waitFor();
    await work(page); // the first use of each part loads and compiles it
    const rounds = [];
    while (rounds.length < ROUNDS) rounds.push(await work(page));
    return figures(`${CHATS} chats`, FULL_ACCOUNT_LIMITS, byName(rounds));
  } finally {
    await app.close();
  }
}

/** Finds a chat, moves it and archives it, with the way back. */
async function work(page: Page) {
  const press = (key: string) => () => page.keyboard.press(key);
  const openMenu = async () => {
    await page.locator(CHAT).hover();
    await page.getByRole('button', { name: 'Actions for Zebra' }).click();
  };
  const choose = (name: string) => () => page.getByRole('menuitem', { name }).click();

  const search = await untilShown(page, press('Control+k'), '.sr-it');
  await press('Escape')();

  await openMenu();
  await untilShown(page, choose('Move to project'), '.mp');
  await page.keyboard.type('price list');
  const move = await untilShown(page, press('Enter'), `[data-group="cloud:p_price_list"] ${CHAT}`);
  await untilShown(page, press('Control+z'), `[data-group="cloud:p_status_page"] ${CHAT}`);

  await openMenu();
  const archive = await untilShown(page, choose('Archive'), `body:not(:has(${CHAT}))`);
  await untilShown(page, press('Control+z'), CHAT);
  return { search, move, archive };
}

/** From the key or click until the frame in which something matches the selector. */
async function untilShown(page: Page, act: () => Promise<void>, selector: string): Promise<number> {
  await page.waitForTimeout(REST_MS);
  await page.evaluate(watchNextInput, selector);
  await act();
  return page.evaluate(() => window.shownAfterMs);
}

/** Runs in the page. */
function watchNextInput(selector: string): void {
  window.shownAfterMs = new Promise((resolve) => {
    const listeners = new AbortController();
    async function watch(event: Event): Promise<void> {
      if (event instanceof KeyboardEvent && event.key === 'Control') return;
      listeners.abort();
      while (!document.querySelector(selector)) await new Promise(requestAnimationFrame);
      // Painted at the end of this frame.
      await new Promise((painted) => void setTimeout(painted));
      resolve(performance.now() - event.timeStamp);
    }
    const options = { capture: true, signal: listeners.signal };
    for (const type of ['keydown', 'click']) {
      window.addEventListener(type, (event) => void watch(event), options);
    }
  });
}

declare global {
  interface Window {
    shownAfterMs: Promise<number>;
  }
}
