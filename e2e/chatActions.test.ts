import type { Page } from 'playwright';
import { expect, it, onTestFinished } from 'vitest';
import { openWebApp, type WebApp } from './openWebApp.ts';

async function openWindow(app: WebApp): Promise<Page> {
  const page = await app.signIn('/', {
    locale: 'en',
    viewport: { width: 1280, height: 800 },
  });
  await page.getByRole('button', { name: 'Try another font', exact: true }).waitFor();
  return page;
}

/** The group of the sidebar in which a chat shows. */
const groupOf = (page: Page, title: string) =>
  page
    .locator('[data-group]', { has: page.getByRole('button', { name: title, exact: true }) })
    .evaluateAll(([group]) => group?.getAttribute('data-group'));

it('shows in every window at once where a chat goes, and brings it back', async () => {
  const app = await openWebApp({ withSamples: true });
  onTestFinished(app.close);
  const [page, other] = await Promise.all([openWindow(app), openWindow(app)]);
  const expectInBoth = (group: string | undefined) =>
    expect
      .poll(() => Promise.all([page, other].map((window) => groupOf(window, 'Another font'))))
      .toEqual([group, group]);

  // By mouse: no hand has turned to another button so soon after Enter.
  async function openMenu(): Promise<void> {
    await page.getByRole('button', { name: /^(Try a|A)nother font$/ }).hover();
    await page.getByRole('button', { name: /^Actions for .*nother font/ }).click();
  }
  await openMenu();
  await page.getByRole('menuitem', { name: 'Rename' }).press('Enter');
  await page.getByRole('textbox', { name: 'Chat name' }).fill('Another font');
  await page.keyboard.press('Enter');
  await expectInBoth('cloud:p_status_page');

  await openMenu();
  await page.getByRole('menuitem', { name: 'Move to project' }).press('Enter');
  await page.getByPlaceholder('Search projects').fill('price');
  await page.keyboard.press('Enter');
  await expectInBoth('cloud:p_price_list');
  await page.getByRole('button', { name: 'Undo' }).click();
  await expectInBoth('cloud:p_status_page');

  await page.getByRole('button', { name: 'Another font', exact: true }).click();
  await page.getByRole('button', { name: 'Rename chat: Another font' }).waitFor();
  await page.keyboard.press('Control+Shift+A');
  await expectInBoth(undefined);
  await page.getByPlaceholder('Do anything').waitFor();
  await page.getByRole('button', { name: 'Undo' }).waitFor();
  await page.keyboard.press('Control+Z');
  await expectInBoth('cloud:p_status_page');
});
