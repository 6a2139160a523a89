import { readFileSync } from 'node:fs';
import { setTimeout as delay } from 'node:timers/promises';
import type { CDPSession, Page } from 'playwright';
import { byName, type Figure, figures } from './figure.ts';
import { MEMORY_LIMITS } from './limits.ts';
import { type BenchPage, openPage } from './openPage.ts';

/** What a long session takes in the page, what of it stays, and what others leave behind. */

const ROUNDS = 5;
const EVENTS = 5000;
const SESSIONS = 20;
const MINUTE_MS = 60_000;

export default async function measureMemory(): Promise<Figure[]> {
  const opened = await openPage('timelineView');
  try {
    const heap: number[] = [];
    while (heap.length < ROUNDS) heap.push(await heapGrowth(opened.page));
    // Side by side, since most of their time is the minute that they wait.
    const rounds = await Promise.all(Array.from({ length: ROUNDS }, () => privateMemory(opened)));
    return [
      ...figures(`${SESSIONS} sessions`, MEMORY_LIMITS, { heap }),
      ...figures(`session of ${EVENTS} events`, MEMORY_LIMITS, byName(rounds)),
    ];
  } finally {
    await opened.close();
  }
}

/** Opens session after session, and gives by how many megabytes the second half of them adds. */
async function heapGrowth(page: Page): Promise<number> {
  await page.reload();
  const devtools = await page.context().newCDPSession(page);
  const used: number[] = [];
  for (let session = 1; session <= SESSIONS; session += 1) {
    await page.evaluate((id) => bench.visit(`visit-${id}`), session);
    await devtools.send('HeapProfiler.collectGarbage');
    used.push((await devtools.send('Runtime.getHeapUsage')).usedSize);
  }
  return ((used.at(-1) ?? 0) - (used[SESSIONS / 2 - 1] ?? 0)) / 1024 ** 2;
}

/** In a browser of its own, in which no other page runs. */
async function privateMemory({ startBrowser, url }: BenchPage) {
  const browser = await startBrowser();
  try {
    const page = await browser.newPage({ viewport: { width: 1200, height: 900 } });
    const devtools = await browser.newBrowserCDPSession();
    const emptyMb = await pageMb(devtools);
    await page.goto(url);
    await page.evaluate((count) => bench.load(count, count), EVENTS);
    await page.evaluate(() => bench.open());
    const openedMb = await pageMb(devtools);
    await delay(MINUTE_MS);
    const restedMb = await pageMb(devtools);
    return { opened: openedMb - emptyMb, rested: restedMb - emptyMb };
  } finally {
    await browser.close();
  }
}

/**
 * What the page's process has for itself, the largest of its kind: others wait for pages to come. What
 * they share changes with every other browser that runs. Only Linux tells it: elsewhere NaN.
 */
async function pageMb(devtools: CDPSession): Promise<number> {
  if (process.platform !== 'linux') return NaN;
  const { processInfo } = await devtools.send('SystemInfo.getProcessInfo');
  const pages = processInfo.filter(({ type }) => type === 'renderer');
  return Math.max(...pages.map(({ id }) => privateMb(id)));
}

function privateMb(pid: number): number {
  const sums = readFileSync(`/proc/${pid}/smaps_rollup`, 'utf8');
  const kilobytes = [...sums.matchAll(/^Private_\w+:\s+(\d+)/gm)].map(([, own]) => Number(own));
  return kilobytes.reduce((sum, own) => sum + own, 0) / 1024;
}
