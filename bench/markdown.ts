import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import react from '@vitejs/plugin-react';
import { chromium } from 'playwright';
import { build, preview, type InlineConfig } from 'vite';
import { chromiumOptions } from '../tools/chromium.ts';

/**
 * What an answer costs while it arrives in pieces of 32 characters: how long each keeps the page busy
 * with scripts, style and layout, in a real browser on a production build.
 */

const CASES = [
  { name: 'prose', what: '60 KB of prose, lists, tables, code', aimMs: 1 },
  { name: 'code', what: '64 KB in one open code block', aimMs: 3 },
  { name: 'hostile', what: '60 KB of marks that nothing closes', aimMs: 100 },
] as const;
/** Each piece counts with its best time, since other programs only ever add to it. */
const ROUNDS = 3;

const outDir = await mkdtemp(path.join(tmpdir(), 'bench-'));
const config: InlineConfig = {
  configFile: false,
  logLevel: 'warn',
  root: path.join(import.meta.dirname, 'markdown'),
  plugins: [react()],
  build: { outDir, emptyOutDir: true, target: 'es2024' },
};
await build(config);
const server = await preview({ ...config, preview: { port: 0 } });
const browser = await chromium.launch(chromiumOptions);

try {
  const page = await browser.newPage();
  await page.goto(server.resolvedUrls?.local[0] ?? '');
  const rows = [];
  for (const { name, what, aimMs } of CASES) {
    const rounds: number[][] = [];
    while (rounds.length < ROUNDS) rounds.push(await page.evaluate((text) => measure(text), name));
    const times = (rounds[0] ?? []).map((_, index) =>
      Math.min(...rounds.map((round) => round[index] ?? Infinity)),
    );
    times.sort((a, b) => a - b);
    const at = (share: number) => times[Math.floor(share * (times.length - 1))]?.toFixed(1);
    rows.push({
      what,
      'median ms': at(0.5),
      '95 % ms': at(0.95),
      'aim ms': aimMs,
      'longest ms': at(1),
    });
  }
  console.table(rows);
} finally {
  await browser.close();
  await server.close();
  await rm(outDir, { recursive: true });
}
