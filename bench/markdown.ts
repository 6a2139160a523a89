import { atShare, byName, type Figure, figures } from './figure.ts';
import { MARKDOWN_LIMITS } from './limits.ts';
import { openPage } from './openPage.ts';

const ROUNDS = 5;

/**
 * What an answer costs while it arrives in pieces of 32 characters: how long each keeps the page busy
 * with scripts, style and layout, in a real browser on a production build.
 */
export default async function measureMarkdown(): Promise<Figure[]> {
  const { page, close } = await openPage('markdown');
  const timesOf = (text: keyof typeof MARKDOWN_LIMITS) =>
    page.evaluate((name) => measure(name), text);
  try {
    const rounds = [];
    while (rounds.length < ROUNDS) {
      rounds.push({
        prose: atShare(await timesOf('prose'), 0.95),
        code: atShare(await timesOf('code'), 0.95),
        hostile: Math.max(...(await timesOf('hostile'))),
      });
    }
    return figures('answer', MARKDOWN_LIMITS, byName(rounds));
  } finally {
    await close();
  }
}
