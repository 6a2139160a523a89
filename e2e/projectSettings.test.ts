import { expect, it, onTestFinished } from 'vitest';
import { openWebApp } from './openWebApp.ts';

it('keeps the changed settings of a project, and gives its files away as an archive', async () => {
  const app = await openWebApp({ withSamples: true });
  onTestFinished(app.close);
  const page = await app.signIn('/projects/p_status_page/settings');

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
});
