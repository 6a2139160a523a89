import { createHash, randomBytes } from 'node:crypto';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { chromium } from 'playwright';
import { afterAll, beforeAll, expect, inject, it } from 'vitest';
import { chromiumOptions } from '../tools/chromium.ts';

const parent = mkdtempSync(path.join(tmpdir(), 'new-project-'));
const folder = path.join(parent, 'harvest-map');
const digest = (content: Buffer) => createHash('sha256').update(content).digest('hex');

/** More than one piece of the upload, however well it is packed. */
const files = new Map(
  Array.from({ length: 20 }, (_, index) => [`photos/老茶树 ${index}.raw`, randomBytes(900_000)]),
);

beforeAll(() => {
  mkdirSync(path.join(folder, 'photos'), { recursive: true });
  for (const [name, content] of files) writeFileSync(path.join(folder, name), content);
  writeFileSync(path.join(folder, '.env'), 'KEY=secret');
});
afterAll(() => rmSync(parent, { recursive: true }));

it('uploads a folder byte for byte, also after the connection was cut in the middle', async () => {
  const browser = await chromium.launch(chromiumOptions);
  const page = await browser.newPage();
  await page.goto(inject('url'));
  await page.getByRole('button', { name: 'Continue with Tolvenar' }).click();
  await page.getByRole('button', { name: 'New cloud project' }).click();
  await page.getByRole('radio', { name: 'Upload local project' }).click();
  await page.getByLabel('Choose folder', { exact: true }).setInputFiles(folder);

  // The connection is cut when the first piece has arrived.
  const address = '**/uploads:chunk-url';
  await page.route(address, (route) =>
    route.request().postDataJSON().index === 0 ? route.continue() : route.abort(),
  );
  await page.getByRole('button', { name: 'Get started' }).click();
  const retry = page.getByRole('button', { name: 'Retry' });
  await retry.waitFor();
  await page.unroute(address);
  await retry.click();
  await page.waitForURL(/#\/new\//);

  // Asks for the files as the page asks for its projects.
  const [asked] = await Promise.all([page.waitForRequest(/\/v1\/projects\?/), page.reload()]);
  const headers = await asked.allHeaders();
  const project = `${asked.url().split('?')[0]}/${page.url().split('/').at(-1)}`;
  const arrived = await Promise.all(
    [...files.keys(), '.env'].map(async (name) => {
      const params = { path: `harvest-map/${name}` };
      const answer = await page.request.get(`${project}/file-content`, { headers, params });
      if (!answer.ok()) return answer.status();
      const { content_base64 } = await answer.json();
      return digest(Buffer.from(content_base64, 'base64'));
    }),
  );
  expect(arrived).toEqual([...[...files.values()].map(digest), 404]);
  await browser.close();
});
