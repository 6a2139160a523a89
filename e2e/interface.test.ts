import { chromium, type Browser } from 'playwright';
import { afterAll, beforeAll, expect, inject, it } from 'vitest';
import { chromiumOptions } from '../tools/chromium.ts';

let browser: Browser;
beforeAll(async () => {
  browser = await chromium.launch(chromiumOptions);
});
afterAll(() => browser.close());

it('leads through the sign-in to where the user wanted to go, and stays signed in', async () => {
  const page = await browser.newPage();
  const errors: Error[] = [];
  page.on('pageerror', (error) => errors.push(error));
  const gate = page.locator('.gate');
  const signIn = page.getByRole('button', { name: 'Continue with Tolvenar' });

  await page.goto(`${inject('url')}#/sessions/s1`);
  await signIn.click();
  await page.waitForURL('**/#/sessions/s1');
  await gate.waitFor({ state: 'detached' });
  await page.reload();
  await gate.waitFor({ state: 'detached' });
  expect(page.url()).toBe(`${inject('url')}#/sessions/s1`);

  // Signed out in another tab.
  await page.evaluate(() => fetch('/auth/v1/logout', { method: 'POST' }));
  await page.reload();
  await signIn.waitFor();
  expect(page.url()).toBe(`${inject('url')}#/login`);
  expect(errors).toEqual([]);
});
