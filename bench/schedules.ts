/*
 * Drives the schedules bench in its page for seven rounds and turns them into figures. The order
 * within a round matters: opening mounts the list, refreshing reads that same list again, and
 * selecting clicks the rows in it.
 */
import { byName, type Figure, figures } from './figure.ts';
import { SCHEDULES_LIMITS } from './limits.ts';
import { openPage } from './openPage.ts';

const ROUNDS = 7;

/** The page of scheduled tasks with 450 of them. */
export default async function measureSchedules(): Promise<Figure[]> {
  const { page, close } = await openPage('schedules');
  try {
    const rounds = [];
    while (rounds.length < ROUNDS) {
      const open = await page.evaluate(() => window.schedulesBench.open());
      const refresh = await page.evaluate(() => window.schedulesBench.refresh());
      const select = await page.evaluate(() => window.schedulesBench.select());
      rounds.push({ open, refresh, select });
    }
    return figures('450 tasks', SCHEDULES_LIMITS, byName(rounds));
  } finally {
    await close();
  }
}
