import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { startLocalService } from '@qd/local-service';
import { afterAll, beforeAll, expect, it, onTestFinished, vi } from 'vitest';
import { serveWeb } from '../tools/serveWeb.ts';
import { openWebApp, type WebApp } from './openWebApp.ts';

let app: WebApp;
beforeAll(async () => {
  app = await openWebApp();
});
afterAll(() => app.close());

it('leads through the sign-in to where the user wanted to go, and stays signed in', async () => {
  const page = await app.browser.newPage();
  const errors: Error[] = [];
  page.on('pageerror', (error) => errors.push(error));
  const gate = page.locator('.gate');
  const signIn = page.getByRole('button', { name: 'Continue with Tolvenar' });

  await page.goto(`${app.url}#/sessions/s1`);
  await signIn.click();
  await page.waitForURL('**/#/sessions/s1');
  await gate.waitFor({ state: 'detached' });
  await page.reload();
  await gate.waitFor({ state: 'detached' });
  expect(page.url()).toBe(`${app.url}#/sessions/s1`);

  // Signed out in another tab.
  await page.evaluate(() => fetch('/auth/v1/logout', { method: 'POST' }));
  await page.reload();
  await signIn.waitFor();
  expect(page.url()).toBe(`${app.url}#/login`);
  expect(errors).toEqual([]);
});

it('speaks the system’s language, and goes on by itself when the service is back', async () => {
  const folder = await mkdtemp(path.join(tmpdir(), 'qd-service-'));
  let service = await startLocalService({ folder, log: () => {} });
  const server = await serveWeb({ serviceUrl: service.url, port: 0 });
  onTestFinished(async () => {
    await Promise.all([server.close(), service.close()]);
    await rm(folder, { recursive: true, force: true });
  });
  const page = await app.browser.newPage({ locale: 'zh-CN' });
  await page.goto(server.url);
  await page.getByRole('button', { name: '使用 Tolvenar 账号继续' }).click();
  await page.getByRole('button', { name: '收起侧栏' }).waitFor();

  const port = Number(new URL(service.url).port);
  await service.close();
  service = await startLocalService({ folder, port, log: () => {} });
  await vi.waitUntil(() => service.sockets.connections.size === 1);
  await page.keyboard.press('Control+Shift+P');
  await page.getByRole('option', { name: /^键盘快捷键/ }).waitFor();
});
