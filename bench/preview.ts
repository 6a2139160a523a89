/*
 * Times a site that an agent serves in two places and returns both as one set of figures. In the
 * browser app, the agent is told to serve a site, which is then opened from its link in the chat
 * and closed again, round after round. The address shown on that link is then loaded in views of
 * the desktop shell, one at a time, while the browser app stays open.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import type { View } from '@qd/shell/window.ts';
import type { Page } from 'playwright';
import { openWebApp } from '../e2e/openWebApp.ts';
import type { AppContext } from '../e2e/shell-app/main.ts';
import { startShellApp } from '../e2e/shell-app/start.ts';
import { build } from '../tools/build.ts';
import { type Figure, figures } from './figure.ts';
import { PREVIEW_LIMITS } from './limits.ts';

/** What an agent serves, beside its chat: how soon it shows, and how soon it makes way for a menu. */

const ROUNDS = 7;

export default async function measurePreview(): Promise<Figure[]> {
  await build(['web']);
  const app = await openWebApp({ withSamples: true, pace: 0 });
  try {
    const page = await app.signIn('/', { locale: 'en', viewport: { width: 1500, height: 900 } });
    await page.evaluate(() => window.location.assign('#/sessions/s_outage'));
    await page.getByRole('textbox', { name: 'Message' }).fill('#serve');
    await page.keyboard.press('Enter');
    // The site opens by itself the first time, and the click in here waits for its tab. Closing it
    // lets the first timed round start from the bare link, like the later ones.
    await closePreview(page);

    const frame: number[] = [];
    while (frame.length < ROUNDS) {
      frame.push(await page.evaluate(openSite));
      await closePreview(page);
    }
    const address = await page.getByRole('link', { name: /^localhost:/ }).innerText();
    const views = await measureViews(`http://${address}`);
    return figures('site of an agent', PREVIEW_LIMITS, { frame, ...views });
  } finally {
    await app.close();
  }
}

async function closePreview(page: Page): Promise<void> {
  await page.locator('.pv-bar [aria-haspopup=menu]').click();
  await page.getByRole('menuitem', { name: 'Close tab' }).click();
  await page.locator('.pv-tab').waitFor({ state: 'detached' });
}

/** Runs in the page: from the click on a link until the site shows, in milliseconds. */
function openSite(): Promise<number> {
  const link = [...document.querySelectorAll('a')].find((a) =>
    a.innerText.startsWith('localhost:'),
  );
  return new Promise((resolve) => {
    const startedMs = performance.now();
    // A tab left over from the round before would satisfy this at the first change of the page,
    // hence the wait at the end of closePreview.
    const isShown = () =>
      document.querySelector('.pv-tab > iframe') && !document.querySelector('.pv-tab > .pv-st');
    // Watches before the click, so that no change is missed. Only added and removed elements wake
    // it, not changed attributes.
    new MutationObserver((_, observer) => {
      if (!isShown()) return;
      observer.disconnect();
      resolve(performance.now() - startedMs);
    }).observe(document.body, { childList: true, subtree: true });
    link!.click();
  });
}

/** In the desktop app's own views: the first page, and the picture that takes a view's place. */
async function measureViews(url: string): Promise<{ view: number[]; picture: number[] }> {
  const userData = await mkdtemp(path.join(tmpdir(), 'bench-'));
  const app = await startShellApp({ userData });
  try {
    const rounds = { view: [] as number[], picture: [] as number[] };
    while (rounds.view.length < ROUNDS) {
      const [viewMs, pictureMs] = await app.run(showInView, url);
      rounds.view.push(viewMs);
      rounds.picture.push(pictureMs);
    }
    return rounds;
  } finally {
    await app.stop();
    await rm(userData, { recursive: true, force: true });
  }
}

/** Runs in the app's host. */
async function showInView({ window }: AppContext, url: string): Promise<[number, number]> {
  const startedMs = performance.now();
  const view: View = window.addView({ partition: 'qd-preview' });
  // Listens before the load starts, so that the event can't come too early.
  const loaded = new Promise<void>((resolve) => view.page.on('load-finished', resolve));
  view.setBounds({ x: 100, y: 50, width: 540, height: 600 });
  view.setVisible(true);
  view.page.load(url);
  await loaded;
  const loadedMs = performance.now();
  await view.page.capture(80);
  const capturedMs = performance.now();
  view.destroy();
  // With marks at 0, 120 and 150 ms this gives [120, 30]. The first number includes creating and
  // placing the view; destroying it counts in neither.
  return [loadedMs - startedMs, capturedMs - loadedMs];
}
