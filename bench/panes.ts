import type { Page } from 'playwright';
import { agreeToTasks } from '../e2e/agreeToTasks.ts';
import { openWebApp } from '../e2e/openWebApp.ts';
import { build } from '../tools/build.ts';
import { type Figure, figures } from './figure.ts';
import { PANES_LIMITS } from './limits.ts';
import { turnWheel } from './scrolling.ts';

/**
 * Four chats side by side: how one scrolls while an agent writes in another, and what stays in memory
 * after hours of work in all of them, played fast.
 */

const ROUNDS = 5;
/** Each answers once in a round. */
const PANES = 4;
const TURNS = 20;
/** By then even the fastest agent has begun. */
const BEGINS_AFTER_MS = 300;
/** By then it shows all four again. */
const LOADED_AFTER_MS = 2500;
/** The agent thinks first. */
const WRITES_AFTER_MS = 2500;

export default async function measurePanes(): Promise<Figure[]> {
  await build(['web']);
  const frame = await inFourPanes(1, scrollBesideAnswer);
  const work = await inFourPanes(0.01, workOn);
  // The first minutes load and compile what the later ones use.
  const heap = work.slice(2);
  return figures(`${PANES} chats`, PANES_LIMITS, { frame, heap });
}

/** Measures a few times in one page, with agents that pause as long as the pace says. */
async function inFourPanes<T>(pace: number, measure: (page: Page) => Promise<T>): Promise<T[]> {
  const app = await openWebApp({ withSamples: true, pace });
  try {
    const page = await app.signIn('/', { locale: 'en', viewport: { width: 1440, height: 900 } });
    await openFour(page);

    const rounds: T[] = [];
    while (rounds.length < ROUNDS) rounds.push(await measure(page));
    return rounds;
  } finally {
    await app.close();
  }
}

const NEXT_PANE = 'Control+Shift+BracketRight';

/** The agent will write in the first one, which is in use. */
async function openFour(page: Page): Promise<void> {
  await page.getByRole('textbox', { name: 'Message' }).fill('Hello');
  await page.keyboard.press('Enter');
  await agreeToTasks(page);
  await page.getByRole('button', { name: 'Split view' }).click();
  await page.getByRole('menuitemradio', { name: '4 panes' }).click();
  const chats = page.getByRole('navigation', { name: 'Sessions' });
  for (const title of ['茶铺网店日常维护', '加快商品搜索', '检查下单接口']) {
    await page.keyboard.press(NEXT_PANE);
    await chats.getByRole('button', { name: title, exact: true }).click();
    await page.getByRole('button', { name: `Rename chat: ${title}` }).waitFor();
  }
  await page.keyboard.press(NEXT_PANE);
  await page.getByRole('button', { name: 'Rename chat: Hello' }).waitFor();
}

/** How long a step of scrolling stands on the screen at most, in milliseconds. */
async function scrollBesideAnswer(page: Page): Promise<number> {
  await page.reload();
  await page.waitForTimeout(LOADED_AFTER_MS);
  await page.evaluate(() =>
    document.querySelector<HTMLElement>('[data-pane-active] [data-kb="composer"]')?.focus(),
  );
  await page.keyboard.insertText('#markdown');
  await page.keyboard.press('Enter');
  await page.waitForTimeout(WRITES_AFTER_MS);
  const isWriting = await page.evaluate(
    () => document.querySelector('[aria-label="Stop this turn"]') !== null,
  );
  if (!isWriting) throw new Error('The agent doesn’t write.');
  const [x, y] = await page.evaluate(middleOfLongest);
  const steps = await turnWheel(page, x, y);
  await page.getByRole('button', { name: 'Stop this turn' }).waitFor({ state: 'detached' });
  return Math.max(...steps);
}

const WORK = ['#markdown', '#thinking', '#subagents', 'What does this project do?'];

/** By how many megabytes the page grows while the agents of all panes answer. */
async function workOn(page: Page): Promise<number> {
  const beforeMb = await usedMb(page);
  for (let turn = 0; turn < TURNS; turn += 1) {
    // Each chat gets each kind of work.
    const text = WORK[(turn + Math.floor(turn / PANES)) % WORK.length]!;
    await page.getByRole('textbox', { name: 'Message' }).fill(text);
    await page.keyboard.press('Enter');
    await page.waitForTimeout(BEGINS_AFTER_MS);
    await page.getByRole('button', { name: 'Stop this turn' }).waitFor({ state: 'detached' });
    await page.keyboard.press(NEXT_PANE);
  }
  return (await usedMb(page)) - beforeMb;
}

/** What the page's scripts and elements take once nothing is left to collect. */
async function usedMb(page: Page): Promise<number> {
  const devtools = await page.context().newCDPSession(page);
  // What goes with the first collection frees more for the second.
  await devtools.send('HeapProfiler.collectGarbage');
  await devtools.send('HeapProfiler.collectGarbage');
  const { usedSize, embedderHeapUsedSize } = await devtools.send('Runtime.getHeapUsage');
  await devtools.detach();
  return (usedSize + embedderHeapUsedSize) / 1024 ** 2;
}

/** Runs in the page: where the longest chat is. */
function middleOfLongest(): [number, number] {
  const lists = [...document.querySelectorAll('.tl-scroll')];
  const [longest] = lists.toSorted((a, b) => b.scrollHeight - a.scrollHeight);
  const { left, top, width, height } = longest!.getBoundingClientRect();
  return [left + width / 2, top + height / 2];
}
