import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { chromium, type Page } from 'playwright';
import { startShellApp } from '../e2e/shell-app/start.ts';
import { fullChromiumOptions } from '../tools/chromium.ts';
import { atShare } from './figure.ts';
import { turnWheel } from './scrolling.ts';

// What this machine takes, in milliseconds, for the same without the app. Limits are multiples of it, so
// that they hold on a slow machine as on a quick one.

export const references = {
  /** To draw a list of 500 lines without any library. */
  list: onPlainPage(50, (page) => page.evaluate(drawList, 500)),
  /** The longest frame while such a list scrolls. */
  frame: onPlainPage(3, async (page) => {
    await page.evaluate(drawList, 1000);
    await page.evaluate(() => scrollTo(0, document.body.scrollHeight));
    return Math.max(...(await turnWheel(page, 600, 450)));
  }),
  /** The start of an app whose window shows next to nothing. */
  window: async () => {
    const userData = await mkdtemp(path.join(tmpdir(), 'bench-'));
    try {
      // The first start of all installs the runtime's own page, so it counts for nothing.
      await (await startShellApp({ userData })).stop();
      return await medianOf(5, async () => {
        const app = await startShellApp({ userData });
        await app.stop();
        return app.startMs;
      });
    } finally {
      await rm(userData, { recursive: true, force: true });
    }
  },
} satisfies Record<string, () => Promise<number>>;

export type Reference = keyof typeof references;

function onPlainPage(rounds: number, measure: (page: Page) => Promise<number>) {
  return async (): Promise<number> => {
    const browser = await chromium.launch(fullChromiumOptions);
    try {
      const page = await browser.newPage({ viewport: { width: 1200, height: 900 } });
      return await medianOf(rounds, () => measure(page));
    } finally {
      await browser.close();
    }
  };
}

async function medianOf(rounds: number, measure: () => Promise<number>): Promise<number> {
  const times: number[] = [];
  while (times.length < rounds) times.push(await measure());
  return atShare(times, 0.5);
}

/** Runs in the page. */
function drawList(rows: number): number {
  const startMs = performance.now();
  const list = document.createElement('ol');
  for (let row = 0; row < rows; row += 1) {
    const line = list.appendChild(document.createElement('li'));
    line.append('Line ', line.appendChild(document.createElement('b')), ` ${row} of a plain list`);
  }
  document.body.replaceChildren(list);
  document.body.getBoundingClientRect();
  return performance.now() - startMs;
}
