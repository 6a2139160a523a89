/*
 * Drives the transcript's bench page through one fixed sequence per round: opening, events, wheel,
 * streamed answer, reading, find. The order matters, since steps build on what the earlier ones
 * left in the page, such as the answer that is streamed and then stored. One page serves all row
 * counts, and each round reloads it first.
 */
import type { Page } from 'playwright';
import { atShare, byName, type Figure, figures } from './figure.ts';
import { TIMELINE_LIMITS } from './limits.ts';
import { openPage } from './openPage.ts';
import { turnWheel } from './scrolling.ts';

/**
 * The transcript of long sessions, as a page shows it: how soon it opens, how it scrolls, what an event
 * costs at its end, and an answer that arrives below it.
 */

// All of it takes minutes: `BENCH_ROWS=50000 BENCH_ROUNDS=1` gives a first idea.
const ROUNDS = Number(process.env.BENCH_ROUNDS ?? 3);
/**
 * A comma-separated list gives one set of figures per number: "500,2000" becomes [500, 2000].
 */
const ROW_COUNTS = process.env.BENCH_ROWS?.split(',').map(Number) ?? [500, 50_000];

export default async function measureTranscript(): Promise<Figure[]> {
  const { page, close } = await openPage('timelineView');
  try {
    const found: Figure[] = [];
    for (const rowCount of ROW_COUNTS) {
      const rounds = [];
      while (rounds.length < ROUNDS) rounds.push(await measure(page, rowCount));
      found.push(...figures(`${rowCount} rows`, TIMELINE_LIMITS, byName(rounds)));
    }
    return found;
  } finally {
    await close();
  }
}

async function measure(page: Page, rowCount: number) {
  const reopen = async (forgetSizes = false) => {
    // The callback runs in the browser and cannot see variables of this process, so the flag is
    // passed as an argument.
    await page.evaluate((forget) => bench.close(forget), forgetSizes);
    return page.evaluate(() => bench.open());
  };
  await page.reload();
  await page.evaluate((count) => bench.load(count), rowCount);
  // This opening is not counted. The next one forgets the row sizes but finds the code already run
  // once, and the one after that keeps the sizes too.
  await page.evaluate(() => bench.open());
  const first = await reopen(true);
  const again = await reopen();
  const events = await page.evaluate(() => bench.work(200));

  await page.evaluate(() => bench.startWriting());
  await page.evaluate(() => bench.watchFrames());
  const steps = await turnWheel(page, 600, 450);
  // Watching ends before the writing does, so that dropping the unfinished answer does not count
  // among the frames of the wheel.
  const frames = await page.evaluate(() => bench.stopWatching());
  await page.evaluate(() => bench.stopWriting());

  await reopen();
  const answer = await page.evaluate(() => bench.stream(30_000));
  const stored = await page.evaluate(() => bench.storeAnswer());
  const reading = await page.evaluate(() => bench.readWhileRowsArrive());
  await reopen();
  await page.evaluate(() => bench.watchFrames());
  await page.evaluate(() => bench.openFind());
  await page.getByRole('search').getByRole('textbox').fill('e');
  // Waits for a count of at least three digits: "1/250" matches, "1/25" does not. The frames
  // watched thus include the search up to its result.
  await page.getByText(/^1\/\d{3}/).waitFor();
  const finding = await page.evaluate(() => bench.stopWatching());

  return {
    open: first.ms,
    reopen: again.ms,
    rowsInPage: first.rows,
    event: atShare(events, 0.95),
    wheelFrame: Math.max(...steps),
    wheelEmpty: frames.empty,
    delta: atShare(answer.times, 0.95),
    deltaGap: answer.gap,
    deltaRows: answer.rowRenders,
    stored,
    ...reading,
    find: finding.longest,
  };
}
