import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { startLocalService } from '@qd/local-service';
import { chromium, type Browser } from 'playwright';
import { afterAll, beforeAll, expect, inject, it, vi } from 'vitest';
import { chromiumOptions } from '../tools/chromium.ts';
import { serveWeb } from '../tools/serveWeb.ts';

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

it('speaks the system’s language, and goes on by itself when the service is back', async () => {
  const folder = await mkdtemp(path.join(tmpdir(), 'qd-service-'));
  const first = await startLocalService({ folder, log: () => {} });
  const server = await serveWeb({ serviceUrl: first.url, port: 0 });
  const page = await browser.newPage({ locale: 'zh-CN' });
  await page.goto(server.url);
  await page.getByRole('button', { name: '使用 Tolvenar 账号继续' }).click();
  await page.getByRole('button', { name: '收起侧栏' }).waitFor();

  const port = Number(new URL(first.url).port);
  await first.close();
  const second = await startLocalService({ folder, port, log: () => {} });
  await vi.waitUntil(() => second.sockets.connections.size === 1, { timeout: 20_000 });
  await page.keyboard.press('Control+Shift+P');
  await page.getByRole('option', { name: /^键盘快捷键/ }).waitFor();

  await page.close();
  await Promise.all([server.close(), second.close()]);
  await rm(folder, { recursive: true, force: true });
});
