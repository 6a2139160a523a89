import { expect, it, onTestFinished } from 'vitest';
import { openWebApp } from './openWebApp.ts';

it('serves the interface’s page beside the local service', async () => {
  const app = await openWebApp();
  onTestFinished(app.close);
  const page = await app.browser.newPage();
  const errors: Error[] = [];
  page.on('pageerror', (error) => errors.push(error));

  await page.goto(app.url);
  const health = await page.evaluate(async () => (await fetch('/healthz')).json());

  expect(await page.title()).toBe('Tolvenar Cloud');
  expect(health).toEqual({ status: 'ok' });
  expect(errors).toEqual([]);
});
