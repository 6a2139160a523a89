import { type Figure, figures } from './figure.ts';
import { COMPOSER_LIMITS } from './limits.ts';
import { openPage } from './openPage.ts';

const ROUNDS = 3;

/** What the page does by itself while pictures are drawn small beside it. */
export default async function measureComposer(): Promise<Figure[]> {
  const { page, close } = await openPage('composer');
  try {
    const longest: number[] = [];
    while (longest.length < ROUNDS) longest.push(await page.evaluate(() => addPictures()));
    return figures('composer', COMPOSER_LIMITS, { pictures: longest });
  } finally {
    await close();
  }
}
