import { type Figure, figures } from './figure.ts';
import { MARKDOWN_LIMITS } from './limits.ts';
import { openPage } from './openPage.ts';

/** Each piece counts with its best time, since other programs only ever add to it. */
const ROUNDS = 3;

/**
 * What an answer costs while it arrives in pieces of 32 characters: how long each keeps the page busy
 * with scripts, style and layout, in a real browser on a production build.
 */
export default async function measureMarkdown(): Promise<Figure[]> {
  const { page, close } = await openPage('markdown');
  try {
    const sorted = async (text: keyof typeof MARKDOWN_LIMITS) => {
      const rounds: number[][] = [];
      while (rounds.length < ROUNDS) {
        rounds.push(await page.evaluate((name) => measure(name), text));
      }
      const times = rounds[0]?.map((_, piece) =>
        Math.min(...rounds.map((round) => round[piece] ?? Infinity)),
      );
      return (times ?? []).toSorted((a, b) => a - b);
    };
    const at95 = (times: number[]) => times[Math.floor(0.95 * times.length)];
    return figures('answer', MARKDOWN_LIMITS, {
      prose: at95(await sorted('prose')),
      code: at95(await sorted('code')),
      hostile: (await sorted('hostile')).at(-1),
    });
  } finally {
    await close();
  }
}
