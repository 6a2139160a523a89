import { byName, type Figure, figures } from './figure.ts';
import { COMPUTER_LIMITS } from './limits.ts';
import { openPage } from './openPage.ts';

const ROUNDS = 7;

/** What the user's own computers do, are asked for and have to offer. */
export default async function measureComputer(): Promise<Figure[]> {
  const { page, close } = await openPage('computer');
  try {
    const rounds = [];
    while (rounds.length < ROUNDS) {
      rounds.push(await page.evaluate(() => window.computerBench()));
    }
    return figures('this computer', COMPUTER_LIMITS, byName(rounds));
  } finally {
    await close();
  }
}
