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
  // What the page still loads is over, and it takes messages again: for 2 s it is busy with the last one.
  await page.waitForTimeout(2500);

  const letters: number[] = [];
  for (const letter of MESSAGE) letters.push(await page.evaluate(press, letter));
  const bubble = await page.evaluate(press, 'Enter');
  if ((await page.locator('.tl-me', { hasText: MESSAGE }).count()) === 0)
    throw new Error('The message didn’t show.');
  return { letter: atShare(letters, 0.95), bubble };
}

/**
 * Runs in the page: how long it works on a key until all is painted, without the wait for the screen.
 * Behind a real key the browser holds back every other task until then, so nothing could tell them apart.
 */
async function press(key: string): Promise<number> {
  const nextTask = () =>
    new Promise((resolve) => {
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = resolve;
      port2.postMessage(null);
    });
  const startMs = performance.now();
  if (key === 'Enter') {
    const init = { key, bubbles: true, cancelable: true };
    document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', init));
  } else {
    document.execCommand('insertText', false, key);
  }
  await nextTask();
  const scriptMs = performance.now() - startMs;
  await new Promise(requestAnimationFrame);
  const frameMs = performance.now();
  await nextTask();
  return scriptMs + performance.now() - frameMs;
}
