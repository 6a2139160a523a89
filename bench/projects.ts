/*
 * Drives the projects bench in its page for seven rounds and turns them into figures. Each round
 * opens the page anew before it searches, because the search types into the field that opening has
 * drawn.
 */
import { byName, type Figure, figures } from './figure.ts';
import { PROJECTS_LIMITS } from './limits.ts';
import { openPage } from './openPage.ts';

const ROUNDS = 7;

/** The page of all projects, for an account with 200 of them and 4,000 chats. */
export default async function measureProjects(): Promise<Figure[]> {
  const { page, close } = await openPage('projects');
  try {
    const rounds = [];
    while (rounds.length < ROUNDS) {
      const open = await page.evaluate(() => window.projectsBench.open());
      const search = await page.evaluate(() => window.projectsBench.search());
      rounds.push({ open, search });
    }
    return figures('200 projects', PROJECTS_LIMITS, byName(rounds));
  } finally {
    await close();
  }
}
