import { byName, type Figure, figures } from './figure.ts';
import { ACCOUNT_LIMITS } from './limits.ts';
import { openPage } from './openPage.ts';

const ROUNDS = 7;

/** The lists of an account that has been in use for years: 5,000 orders, and 5,000 chats. */
export default async function measureAccount(): Promise<Figure[]> {
  const { page, close } = await openPage('account');
  try {
    const rounds = [];
    while (rounds.length < ROUNDS) {
      rounds.push({
        ...(await page.evaluate(() => window.accountBench.orders())),
        metric: await page.evaluate(() => window.accountBench.metric()),
      });
    }
    return figures('5,000 lines', ACCOUNT_LIMITS, byName(rounds));
  } finally {
    await close();
  }
}
