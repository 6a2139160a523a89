import { chromium } from 'playwright';
import { expect, inject, it } from 'vitest';
import { chromiumOptions } from '../tools/chromium.ts';

it('keeps the changed settings of a project, and gives its files away as an archive', async () => {
  const browser = await chromium.launch(chromiumOptions);
  const page = await browser.newPage();
  await page.goto(`${inject('url')}#/projects/p_status_page/settings`);
  await page.getByRole('button', { name: 'Continue with Tolvenar' }).click();

  const description = page.getByLabel('Project description');
  await description.fill('Is everything up?');
  await page.getByRole('button', { name: 'Save' }).click();
  await page.getByText('Unsaved changes').waitFor({ state: 'hidden' });
  await page.reload();
  expect(await description.inputValue()).toBe('Is everything up?');

  await page.getByRole('button', { name: 'Export…' }).click();
  await page.getByRole('button', { name: 'Export', exact: true }).click();
  const link = page.getByRole('link', { name: 'Download archive' });
  const archive = await page.request.get((await link.getAttribute('href'))!);
  // Names stand in an archive as they are.
  expect((await archive.body()).toString('latin1')).toContain('server.js');
  await browser.close();
});
