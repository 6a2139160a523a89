import { chromium } from 'playwright';
import { expect, inject, it } from 'vitest';
import { chromiumOptions } from '../tools/chromium.ts';

it('serves the interface’s page beside the local service', async () => {
  const browser = await chromium.launch(chromiumOptions);
  const page = await browser.newPage();
  const errors: Error[] = [];
  page.on('pageerror', (error) => errors.push(error));

  await page.goto(inject('url'));
  const health = await page.evaluate(async () => (await fetch('/healthz')).json());

  expect(await page.title()).toBe('Tolvenar Cloud');
  expect(health).toEqual({ status: 'ok' });
  expect(errors).toEqual([]);
  await browser.close();
});
