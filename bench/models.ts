import { byName, type Figure, figures } from './figure.ts';
import { MODEL_MENU_LIMITS } from './limits.ts';
import { openPage } from './openPage.ts';

const ROUNDS = 9;

/** The menu of all agents and models of a user who has very many. */
export default async function measureModelMenu(): Promise<Figure[]> {
  const { page, close } = await openPage('models');
  try {
    await page.waitForSelector('.effort-chip');
    const rounds = [];
    while (rounds.length < ROUNDS) rounds.push(await page.evaluate(() => openMenu()));
    return figures('6 agents, 200 models a source', MODEL_MENU_LIMITS, byName(rounds));
  } finally {
    await close();
  }
}
