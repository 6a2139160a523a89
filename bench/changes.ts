import { byName, type Figure, figures } from './figure.ts';
import { CHANGES_LIMITS } from './limits.ts';
import { openPage } from './openPage.ts';

const ROUNDS = 7;

/** What a session changed, and its project's files, as the drawer beside a chat shows them. */
export default async function measureChanges(): Promise<Figure[]> {
  const { page, close } = await openPage('changes');
  try {
    const rounds = [];
    while (rounds.length < ROUNDS) {
      const changes = await page.evaluate(() => window.changesBench.changes());
      rounds.push({ ...changes, ...(await page.evaluate(() => window.changesBench.files())) });
    }
    return figures('5000 changed files', CHANGES_LIMITS, byName(rounds));
  } finally {
    await close();
  }
}
