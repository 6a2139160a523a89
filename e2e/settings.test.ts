/*
 * Opens the settings pages one after another, by link and by command menu, and takes their names
 * from the list itself, so a new page is covered without a change here.
 */
import { expect, it, onTestFinished } from 'vitest';
import { openWebApp } from './openWebApp.ts';

it('opens every page of the settings from their list and from the command menu', async () => {
  const app = await openWebApp({ withSamples: true });
  onTestFinished(app.close);
  const page = await app.signIn('/settings', { locale: 'en-US' });
  const list = page.getByRole('navigation', { name: 'Settings categories' });
  await list.waitFor();
  const names = (await list.getByRole('link').allInnerTexts()).map((name) => name.trim());
  const headings = page.getByRole('region').getByRole('heading', { level: 1 });

  // Guards the loops below: with a list read too early they would run over nothing and pass.
  expect(names.length).toBeGreaterThan(12);
  for (const name of names) {
    // As by keys: the one before Enter is another one.
    await page.keyboard.press('Tab');
    await list.getByRole('link', { name, exact: true }).press('Enter');
    await headings.filter({ hasText: name }).waitFor();
  }
  for (const name of names.toReversed()) {
    await page.keyboard.press('ControlOrMeta+Shift+P');
    await page.getByRole('combobox').last().fill(name);
    await page.getByRole('option', { name: `${name} Settings`, exact: false }).click();
    await headings.filter({ hasText: name }).waitFor();
  }

  // What a link leads to scrolls in its pane. The window around it stays where it is.
  await page.goto(`${app.url}#/settings/account?anchor=billing`);
  const table = page.getByRole('region', { name: /^Billing records/ });
  // The sixth row is waited for first, since rows that come in late could still move the table
  // after it was measured.
  await table.getByRole('row').nth(5).waitFor();
  await expect
    .poll(() => table.evaluate((element) => element.getBoundingClientRect().top < 300))
    .toBe(true);
  expect(await page.evaluate(() => document.documentElement.scrollTop)).toBe(0);
});
