/*
 * Drives the sidebar's bench page from outside and gathers its results. Each round opens the
 * sidebar anew, and news and search then run in turn on that same view. The page is closed even if
 * a step throws.
 */
import { byName, type Figure, figures } from './figure.ts';
import { SIDEBAR_VIEW_LIMITS } from './limits.ts';
import { openPage } from './openPage.ts';

const ROUNDS = 7;

/** The sidebar of an account with 200 projects and 4,000 chats, as a page shows it. */
export default async function measureSidebarView(): Promise<Figure[]> {
  const { page, close } = await openPage('sidebarView');
  try {
    const rounds = [];
    while (rounds.length < ROUNDS) {
      await page.evaluate(() => window.sidebarBench.open());
      const drawn = await page.evaluate(() => window.sidebarBench.news(30));
      const search = await page.evaluate(() => window.sidebarBench.search());
      rounds.push({ drawn, search });
    }
    return figures('4000 chats', SIDEBAR_VIEW_LIMITS, byName(rounds));
  } finally {
    await close();
  }
}
