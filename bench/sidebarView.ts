import { atShare, byName, type Figure, figures } from './figure.ts';
import { SIDEBAR_VIEW_LIMITS } from './limits.ts';
import { openPage } from './openPage.ts';

const ROUNDS = 7;

/** The sidebar of an account with 200 projects and 4,000 chats, as a page shows it. */
export default async function measureSidebarView(): Promise<Figure[]> {
  const { page, close } = await openPage('sidebarView');
  try {
    const rounds = [];
    while (rounds.length < ROUNDS) {
      const open = await page.evaluate(() => window.sidebarBench.open());
      const { ms, drawn } = await page.evaluate(() => window.sidebarBench.news(300));
      const search = await page.evaluate(() => window.sidebarBench.search());
      const unfold = await page.evaluate(() => window.sidebarBench.unfold());
      rounds.push({ open, news: atShare(ms, 0.5), drawn, search, unfold });
    }
    return figures('4000 chats', SIDEBAR_VIEW_LIMITS, byName(rounds));
  } finally {
    await close();
  }
}
