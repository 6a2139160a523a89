import type { Page } from 'playwright';
import { expect, it } from 'vitest';
import { openWatchedApp } from './openWatchedApp.ts';

const PASSWORD = 'hunter2-hunter2';
const KEY_LINE = 'MIIEvQIBADANBgkqhkiG9w0BAQEFAASC';
const ENV_FILE = [
  'export shop_url=https://shop.example',
  `SSH_KEY="-----BEGIN PRIVATE KEY-----\n${KEY_LINE}\nQw==\n-----END PRIVATE KEY-----"`,
  `not a value ${PASSWORD}`,
].join('\n');

it('leaves no trace of a secret: not in the page, the browser’s profile, a log or the service', async () => {
  const { page, press, findTraces } = await openWatchedApp('/settings/wsvars', {
    withSamples: true,
  });
  await press('Add to All projects');
  await page.getByLabel('Name', { exact: true }).fill('1st pass');
  await page.getByLabel('Value', { exact: true }).fill(PASSWORD);
  await page.getByRole('radio', { name: 'Secret' }).click();
  await press('Save');
  await page.getByRole('alert').filter({ hasText: 'Names can use only' }).waitFor();
  await expectHidden(page);
  await page.getByLabel('Name', { exact: true }).fill('db pass');
  await press('Save');
  await page.getByText('Saved DB_PASS').waitFor();
  await expectHidden(page);

  await press('Bulk add to All projects');
  await page.getByLabel('Variable', { exact: true }).fill(ENV_FILE);
  await press('Add');
  await page.getByText('Added 2 items').waitFor();
  await expectHidden(page);
  await page.getByRole('dialog').getByRole('button', { name: 'Close' }).last().click();
  await page.getByRole('link', { name: 'Appearance' }).click();
  await page.getByRole('radiogroup', { name: 'Theme' }).waitFor();
  await expectHidden(page);

  expect(await findTraces(hasSecret)).toEqual([]);
});

function hasSecret(text: string): boolean {
  return text.includes(PASSWORD) || text.includes(KEY_LINE);
}

async function expectHidden(page: Page): Promise<void> {
  expect(hasSecret(await page.content())).toBe(false);
}
