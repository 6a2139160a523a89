import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import type { Page } from 'playwright';
import { beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { desktops } from '../apps/local-service/src/desktop/control.ts';
import { findPrograms } from '../apps/local-service/src/desktop/screen.ts';
import { openApp } from './desktop-app/openApp.ts';
import { openWebApp, type WebApp } from './openWebApp.ts';

// The cloud server has a real screen here. What is on it turns green or blue with the key pressed.
const SITE = `<!doctype html><title>Lamp</title><body style="background: #f00">Lamp
<script>
  onkeydown = ({ key }) => (document.body.style.background = key === 'g' ? '#0f0' : '#00f');
</script>`;

let web: WebApp;

// Each test has a screen of its own: another try must not begin with the last one's colour and control.
beforeEach(async () => {
  web = await openWebApp({ withSamples: true, pace: 0 });
  onTestFinished(() => web.close());
  const { localDir } = web.service.state.projects.get('p_status_page')!;
  await writeFile(path.join(localDir, 'index.html'), SITE);
});

/** Another window of the same user. */
async function openWindow(path: string): Promise<Page> {
  const page = await web.signIn('/', { locale: 'en', viewport: { width: 1280, height: 800 } });
  onTestFinished(() => page.close());
  await page.getByRole('navigation').first().waitFor();
  await page.evaluate((hash) => window.location.assign(hash), `#${path}`);
  return page;
}

const programs = findPrograms(process.env);
const needs = 'missing' in programs ? `: skipped, install ${programs.missing.join(', ')}` : '';

describe.skipIf(needs !== '')(`the desktop of the cloud server${needs}`, () => {
  const press = (page: Page, name: string) =>
    page.getByRole('button', { name, exact: true }).click();
  const inControl = (page: Page) => page.locator('.dk-badge', { hasText: 'You have control' });
  const frameOf = (page: Page) => page.getByTitle('Cloud server desktop', { exact: true });

  /** The colour that a page shows of the screen. */
  async function colorIn(page: Page): Promise<string> {
    const canvas = frameOf(page).contentFrame().locator('canvas').first();
    return canvas.evaluate((element) => {
      const picture = (element as HTMLCanvasElement).getContext('2d')!;
      return [...picture.getImageData(600, 600, 1, 1).data.subarray(0, 3)].join(' ');
    });
  }
  const RED = '255 0 0';
  const GREEN = '0 255 0';
  const BLUE = '0 0 255';

  async function type(page: Page, key: string): Promise<void> {
    // A new frame comes up behind the one before, and something may lie over both.
    await expect.poll(() => page.locator('.dk-frame').count()).toBe(1);
    await frameOf(page).click({ force: true });
    await page.keyboard.press(key);
  }

  const streamedBytes = () =>
    [...web.service.state.table<{ bytes: number }>('desktop-traffic').values()][0]?.bytes ?? 0;
  const isControlled = () =>
    [...desktops(web.service.state).values()].some(({ controller }) => controller !== undefined);

  it('is watched, controlled, taken over from another window, and handed back', async () => {
    const first = await openWindow('/computer');
    await first.getByRole('button', { name: /^Desktop preview/ }).click();
    await inControl(first).waitFor();
    await expect.poll(() => colorIn(first)).toBe(RED);
    await type(first, 'g');
    await expect.poll(() => colorIn(first)).toBe(GREEN);

    const second = await openWindow('/sessions/s_orders');
    await second.getByRole('button', { name: /^Rename chat/ }).waitFor();
    await second.keyboard.press('Control+Shift+F');
    await expect.poll(() => colorIn(second)).toBe(GREEN);
    await Promise.all([
      // It shows for a few seconds, which the other window may need to draw its own change.
      first.getByText('You took control in another window, so this one is view only').waitFor(),
      press(second, 'Take control'),
    ]);
    await inControl(second).waitFor();
    await type(first, 'b');
    await type(second, 'b');
    await expect.poll(() => colorIn(first)).toBe(BLUE);

    // A page that is loaded again knows its own control.
    await second.reload();
    await inControl(second).waitFor();
    await press(second, 'View only');
    await inControl(second).waitFor({ state: 'detached' });
    await type(second, 'g');
    await press(first, 'Take control');
    await inControl(first).waitFor();
    // The new stream begins with an empty picture.
    await expect.poll(() => colorIn(first)).toBe(BLUE);

    // A window that closes takes nothing along.
    await second.close();
    await type(first, 'g');
    await expect.poll(() => colorIn(first)).toBe(GREEN);
    await press(first, 'Exit full screen');
    await expect.poll(isControlled).toBe(false);
  });

  it('streams into the desktop app, whose pages reach few addresses', async () => {
    const home = await mkdtemp(path.join(tmpdir(), 'home-'));
    onTestFinished(() => rm(home, { recursive: true, force: true }));
    const before = streamedBytes();
    const app = await openApp(web.service, home);
    await app.evaluate("location.hash = '#/computer'");
    // The button is there once the page has loaded.
    await vi.waitFor(() => app.evaluate(`document.querySelector('.dk-acts > button').click()`));
    await expect.poll(streamedBytes).toBeGreaterThan(before);
  });
});

it('shows what came of a payment when the browser is back from its page, once', async () => {
  const page = await openWindow('/computer');
  await page.goto('about:blank');
  await page.goto(`${web.url}?order_no=T1&from=mail#/computer`);
  await page.getByRole('dialog', { name: 'You’re on Plus' }).waitFor();
  expect(new URL(page.url()).search).toBe('?from=mail');
  await page.reload();
  await page.getByRole('heading', { name: 'Cloud server', exact: true }).waitFor();
  expect(await page.getByRole('dialog').count()).toBe(0);
});
