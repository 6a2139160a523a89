import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { startLocalService } from '@qd/local-service';
import { chromium, type Page } from 'playwright';
import { expect, it } from 'vitest';
import { chromiumOptions } from '../tools/chromium.ts';
import { serveWeb } from '../tools/serveWeb.ts';
import { filesWith } from './filesWith.ts';

const PASSWORD = 'hunter2-hunter2';
const KEY_LINE = 'MIIEvQIBADANBgkqhkiG9w0BAQEFAASC';
const ENV_FILE = [
  'export shop_url=https://shop.example',
  `SSH_KEY="-----BEGIN PRIVATE KEY-----\n${KEY_LINE}\nQw==\n-----END PRIVATE KEY-----"`,
  `not a value ${PASSWORD}`,
].join('\n');

it('leaves no trace of a secret: not in the page, the browser’s profile, a log or the service', async () => {
  const folder = await mkdtemp(path.join(tmpdir(), 'secrets-'));
  const logged: string[] = [];
  const service = await startLocalService({
    folder: path.join(folder, 'service'),
    withSamples: true,
    log: (line) => logged.push(line),
  });
  const server = await serveWeb({ serviceUrl: service.url, port: 0 });
  const browser = await chromium.launchPersistentContext(path.join(folder, 'profile'), {
    ...chromiumOptions,
    locale: 'en-US',
  });
  const page = await browser.newPage();
  page.on('console', (message) => logged.push(message.text()));
  await page.goto(`${server.url}#/settings/wsvars`);
  await page.getByRole('button', { name: 'Continue with Tolvenar' }).click();

  const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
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

  await browser.close();
  await server.close();
  await service.close();
  expect(logged.filter(hasSecret)).toEqual([]);
  expect(await filesWith(folder, hasSecret)).toEqual([]);
  await rm(folder, { recursive: true });
});

function hasSecret(text: string): boolean {
  return text.includes(PASSWORD) || text.includes(KEY_LINE);
}

async function expectHidden(page: Page): Promise<void> {
  expect(hasSecret(await page.content())).toBe(false);
}
