import type { Page } from 'playwright';
import { agreeToTasks } from '../e2e/agreeToTasks.ts';
import { openWebApp } from '../e2e/openWebApp.ts';
import { build } from '../tools/build.ts';
import { atShare, byName, type Figure, figures } from './figure.ts';
import { NEW_TASK_LIMITS } from './limits.ts';

/** The first message of a task: how the page keeps up with the user's hands. */

const ROUNDS = 7;
const MESSAGE = 'Compare the prices of all teas';

export default async function measureNewTask(): Promise<Figure[]> {
  await build(['web']);
  const app = await openWebApp({ withSamples: true });
  try {
    const page = await app.signIn('/', { locale: 'en' });
    await page.getByPlaceholder('Do anything').fill('Hello');
    await page.keyboard.press('Enter');
    await agreeToTasks(page);

    const rounds = [];
    while (rounds.length < ROUNDS) rounds.push(await beginTask(page, app.url));
    return figures('new task', NEW_TASK_LIMITS, byName(rounds));
  } finally {
    await app.close();
  }
}

async function beginTask(page: Page, url: string): Promise<{ letter: number; bubble: number }> {
  await page.waitForURL('**/#/sessions/*');
  await page.goto(`${url}#/`);
  await page.getByPlaceholder('Do anything').focus();
  // What the page still loads by itself is over.
  await page.waitForTimeout(1000);

  const letters: number[] = [];
  for (const letter of MESSAGE) letters.push(await workFor(page, 'input', letter));
  const bubble = await workFor(page, 'keydown', 'Enter');
  if ((await page.getByText(MESSAGE).count()) === 0) throw new Error('The message didn’t show.');
  return { letter: atShare(letters, 0.95), bubble };
}

declare global {
  /** Of the last key, in milliseconds. */
  var keyWork: Promise<number>;
}

/** How long the page works on a key until all is painted. */
async function workFor(page: Page, event: 'input' | 'keydown', key: string): Promise<number> {
  await page.evaluate(watchKey, event);
  await page.keyboard.press(key);
  return page.evaluate(() => keyWork);
}

/** Runs in the page, and must be there before the key. */
function watchKey(event: string): void {
  const nextTask = () => new Promise((resolve) => setTimeout(resolve));
  const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve));
  async function measure(): Promise<number> {
    await new Promise((resolve) => {
      document.addEventListener(event, resolve, { once: true, capture: true });
    });
    const startMs = performance.now();
    await nextTask();
    const scriptMs = performance.now() - startMs;
    await nextFrame();
    const frameMs = performance.now();
    await nextTask();
    return scriptMs + performance.now() - frameMs;
  }
  globalThis.keyWork = measure();
}
