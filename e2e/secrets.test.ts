import type { Page } from 'playwright';
import { expect, it } from 'vitest';
import { agreeToTasks } from './agreeToTasks.ts';
import { openWatchedApp } from './openWatchedApp.ts';

const PASSWORD = 'hunter2-hunter2';
const KEY_LINE = 'MIIEvQIBADANBgkqhkiG9w0BAQEFAASC';
const KEY = `-----BEGIN PRIVATE KEY-----\n${KEY_LINE}\nQw==\n-----END PRIVATE KEY-----`;
const ENV_FILE = [
  'export shop_url=https://shop.example',
  `SSH_KEY="${KEY}" # prod`,
  `DEPLOY_KEY=${KEY}`,
  `not a value ${PASSWORD}`,
].join('\n');

it('sends secrets whole, and leaves no trace of them: not in the page, the browser’s profile, a log or the service', async () => {
  const { page, press, findTraces } = await openWatchedApp('/settings/wsvars', {
    withSamples: true,
  });
  const keys: unknown[] = [];
  page.on('request', (request) => {
    const { value, secret_value = value } = request.postDataJSON() ?? {};
    if (hasSecret(String(secret_value))) keys.push(secret_value);
  });

  await press('Add to All projects');
  await page.getByLabel('Name', { exact: true }).fill('1st pass');
  await page.getByLabel('Value', { exact: true }).fill(KEY);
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
  await page.getByText('Added 3 items').waitFor();
  await expectHidden(page);
  await page.getByRole('dialog').getByRole('button', { name: 'Close' }).last().click();

  // An MCP server's configuration is read by the whole workspace.
  await page.getByRole('link', { name: 'Plugins' }).click();
  await press('Add');
  await page.getByRole('radio', { name: 'MCP' }).click();
  await press('Configure MCP manually');
  await page.getByRole('radio', { name: 'Streamable HTTP' }).click();
  await page.getByLabel('Name', { exact: true }).fill('maps');
  await page.getByLabel('URL', { exact: true }).fill('https://maps.example/mcp');
  await page.getByLabel('Headers name 1').fill('Cookie');
  await page.getByLabel('Headers value 1').fill(`session=${PASSWORD}; tenant=\${TENANT}`);
  await press('Add');
  await page.getByText('Headers “Cookie” has an invalid value').waitFor();
  await press('Cancel');

  await page.evaluate(() => void (location.hash = '/'));
  await page.getByRole('textbox', { name: 'Message' }).fill('Draw the map #secret');
  await page.keyboard.press('Enter');
  await agreeToTasks(page);
  await page.getByLabel('MAPS_API_KEY').fill(KEY);
  await press('Submit');
  await page.getByText('The key is in place').waitFor();
  await expectHidden(page);

  expect(new Set(keys)).toEqual(new Set([KEY]));
  expect(await findTraces(hasSecret)).toEqual([]);
});

function hasSecret(text: string): boolean {
  return text.includes(PASSWORD) || text.includes(KEY_LINE);
}

async function expectHidden(page: Page): Promise<void> {
  expect(hasSecret(await page.content())).toBe(false);
}
