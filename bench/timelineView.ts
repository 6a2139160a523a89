import type { CDPSession, Page } from 'playwright';
import { type Figure, figures } from './figure.ts';
import { TIMELINE_LIMITS } from './limits.ts';
import { openPage } from './openPage.ts';

/**
 * The transcript of long sessions, as a page shows it: how soon it opens, how it scrolls, and what an
 * answer costs that arrives below it.
 */

type Name = keyof typeof TIMELINE_LIMITS;
type Measured = Partial<Record<Name, number>>;

interface Round {
  values: Measured;
  /** What each piece of an answer costs. */
  prose: number[];
  hostile: number[];
}

/** Other programs only ever add to a time, so the best of several counts. */
const ROUNDS = 3;
const WHEEL_PX = 48_000;
const WHEEL_PX_PER_S = 6000;
const SESSIONS = 20;

export default async function measureTranscript(): Promise<Figure[]> {
  const { page, close } = await openPage('timelineView');
  try {
    const devtools = await page.context().newCDPSession(page);
    const found: Figure[] = [];
    for (const rowCount of [5000, 50_000]) {
      const rows = await page.evaluate((count) => bench.load(count), rowCount);
      const rounds: Round[] = [];
      while (rounds.length < ROUNDS) rounds.push(await measure(page, devtools));
      const prose = fastest(rounds.map((round) => round.prose)).toSorted((a, b) => a - b);
      const measured = {
        ...best(rounds.map(({ values }) => values)),
        delta: prose[Math.floor(prose.length * 0.95)],
        hostile: Math.max(...fastest(rounds.map((round) => round.hostile))),
      };
      found.push(...figures(`${rows} rows`, TIMELINE_LIMITS, measured));
    }
    const heap = await heapGrowth(page, devtools);
    return [...found, ...figures(`${SESSIONS} sessions`, TIMELINE_LIMITS, { heap })];
  } finally {
    await close();
  }
}

async function measure(page: Page, devtools: CDPSession): Promise<Round> {
  const reopen = async (forgetSizes = false) => {
    await page.evaluate((forget) => bench.close(forget), forgetSizes);
    return page.evaluate(() => bench.open());
  };
  const first = await reopen(true);
  const again = await reopen();

  await page.evaluate(() => bench.takeLongest());
  await page.evaluate(() => bench.watchFrames());
  await devtools.send('Input.synthesizeScrollGesture', {
    x: 600,
    y: 450,
    yDistance: WHEEL_PX,
    speed: WHEEL_PX_PER_S,
    gestureSourceType: 'mouse',
  });
  const wheelEmpty = await page.evaluate(() => bench.stopWatching());
  const wheelFrame = await page.evaluate(() => bench.takeLongest());

  await reopen();
  const answer = await page.evaluate(() => bench.stream('prose', 60_000));
  const stored = await page.evaluate(() => bench.storeAnswer());
  const reading = await page.evaluate(() => bench.readWhileRowsArrive());
  await reopen();
  const hostile = await page.evaluate(() => bench.stream('hostile', 60_000));
  await page.evaluate(() => bench.dropAnswer());
  await reopen();
  await page.evaluate(() => bench.takeLongest());
  await page.evaluate(() => bench.openFind());
  await page.getByRole('search').getByRole('textbox').fill('e');
  await page.getByText('1/2000+').waitFor();
  const find = await page.evaluate(() => bench.takeLongest());

  const values = {
    open: first.ms,
    reopen: again.ms,
    rowsInPage: first.rows,
    openGap: first.gap,
    wheelFrame,
    wheelEmpty,
    deltaGap: answer.gap,
    deltaRows: answer.rowRenders,
    deltaList: answer.listRenders / answer.slots,
    stored,
    ...reading,
    find,
  };
  return { values, prose: answer.times, hostile: hostile.times };
}

/** Opens session after session, and gives by how many megabytes the second half of them adds. */
async function heapGrowth(page: Page, devtools: CDPSession): Promise<number> {
  const used: number[] = [];
  for (let session = 1; session <= SESSIONS; session += 1) {
    await page.evaluate((id) => bench.visit(`visit-${id}`), session);
    await devtools.send('HeapProfiler.collectGarbage');
    used.push((await devtools.send('Runtime.getHeapUsage')).usedSize);
  }
  return ((used.at(-1) ?? 0) - (used[SESSIONS / 2 - 1] ?? 0)) / 1024 ** 2;
}

function best(rounds: readonly Measured[]): Measured {
  const names = Object.keys(rounds[0] ?? {}) as Name[];
  return Object.fromEntries(
    names.map((name) => [name, Math.min(...rounds.map((round) => round[name] ?? NaN))]),
  );
}

/** The best time of each piece. */
function fastest(rounds: readonly number[][]): number[] {
  return (rounds[0] ?? []).map((_, at) => Math.min(...rounds.map((times) => times[at] ?? NaN)));
}
