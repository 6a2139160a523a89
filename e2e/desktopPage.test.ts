import path from 'node:path';
import type { HostEvents } from '@qd/core/ipc/calls.ts';
import { buildCsp } from '@qd/desktop/main/page/csp.ts';
import { FOCUS_GUARD_MS } from '@qd/desktop/renderer/sign-in/focusGuard.ts';
import { createFakeBridge } from '@qd/desktop/renderer/testing/fakeBridge.ts';
import { startLocalService, type LocalService } from '@qd/local-service';
import { devices, type Device } from '@qd/local-service/devices.ts';
import { callOperation } from '@qd/local-service/testing/client.ts';
import { chromium, type Browser } from 'playwright';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { chromiumOptions } from '../tools/chromium.ts';

const PAGES = path.join(import.meta.dirname, '../apps/desktop/dist/renderer');

let browser: Browser;
let service: LocalService;
beforeAll(async () => {
  browser = await chromium.launch(chromiumOptions);
  service = await startLocalService({ withSamples: true, log: () => {} });
});
afterAll(() => Promise.all([browser.close(), service.close()]));

/** The desktop app's page in an ordinary browser. What the host would answer, this answers. */
async function openPage({ isSignedIn = false, isHostDown = false, leavesAtStart = false } = {}) {
  const host = { isSignedIn, deviceId: `d-${crypto.randomUUID()}` };
  const legal = { terms: 'https://example.test/terms', privacy: 'https://example.test/privacy' };
  const token = () =>
    callOperation(service.url, 'stubs.IssueDevToken', { device_id: host.deviceId });

  const bridge = createFakeBridge({
    'app:getInfo'() {
      if (isHostDown) throw new Error('no answer');
      const site = { apiBase: service.url, legal };
      return { version: '1.2.3', platform: 'linux', languages: ['en-US'], site };
    },
    'app:getDeviceId': () => host.deviceId,
    'app:getDeviceName': () => 'Test computer',
    async 'app:resetDeviceId'() {
      await changeSignIn(false);
      host.deviceId = `d-${crypto.randomUUID()}`;
      return host.deviceId;
    },
    async 'auth:isSignedIn'() {
      const answer = host.isSignedIn;
      if (leavesAtStart) await changeSignIn(false);
      return answer;
    },
    'auth:getToken': () => (host.isSignedIn ? token() : null),
    async 'auth:startLogin'() {
      await changeSignIn(true);
      return { ok: true, userId: 'u1' };
    },
    'helper:getStatus': () => ({ state: 'unavailable' }),
  });

  const page = await browser.newPage({
    // The browser doesn't know that the page, which the test serves, is local itself.
    permissions: ['local-network-access'],
  });
  const problems: string[] = [];
  page.on('pageerror', ({ message }) => problems.push(message));
  page.on('console', (line) => {
    // After a sign-out the service refuses what was still under way.
    const isRefused = !host.isSignedIn && line.text().includes('401');
    if (line.type() === 'error' && !isRefused) problems.push(line.text());
  });

  await page.exposeFunction('askHost', (channel: 'app:getInfo', args: []) =>
    bridge.invoke(channel, ...args),
  );
  await page.addInitScript(() => {
    const listeners = new Set<[string, (payload: unknown) => void]>();
    const { askHost } = window as unknown as { askHost: (...call: unknown[]) => unknown };
    Object.assign(window, {
      qdDesktop: {
        invoke: async (channel: string, ...args: unknown[]) => askHost(channel, args),
        on(...listener: [string, (payload: unknown) => void]) {
          listeners.add(listener);
          return () => listeners.delete(listener);
        },
      },
      tellPage(channel: string, payload: unknown) {
        for (const [name, listener] of listeners) if (name === channel) listener(payload);
      },
    });
  });
  const csp = buildCsp({ apiBase: service.url, blobOrigin: '', previewDomain: '' });
  await page.route(`${service.url}/page/**`, (route) => {
    const { pathname } = new URL(route.request().url());
    return route.fulfill({
      path: path.join(PAGES, pathname.replace('/page/', '')),
      headers: { 'Content-Security-Policy': csp },
    });
  });

  async function tell<C extends keyof HostEvents>(channel: C, payload: HostEvents[C]) {
    await page.evaluate(
      ([name, value]) =>
        (window as unknown as { tellPage: (...event: unknown[]) => void }).tellPage(name, value),
      [channel, payload] as const,
    );
  }
  async function changeSignIn(signedIn: boolean): Promise<void> {
    host.isSignedIn = signedIn;
    await tell('auth:changed', { signedIn });
  }

  await page.clock.install();
  await page.goto(`${service.url}/page/index.html`);
  const signIn = page.getByRole('button', { name: 'Continue with Tolvenar' });
  return { page, host, bridge, problems, signIn, tell, changeSignIn };
}

/** The device as the service knows it, once the page has registered it. */
function registration(clientDeviceId: string): Promise<Device> {
  const all = () => [...devices(service.state).values()];
  return vi.waitFor(() => {
    const device = all().find(({ client_device_id }) => client_device_id === clientDeviceId);
    expect(device).toBeDefined();
    return device!;
  });
}

it('leads from the sign-in gate to the interface and back', async () => {
  const { page, host, bridge, problems, signIn, tell, changeSignIn } = await openPage();
  await signIn.waitFor();
  // The window comes to the front, and time stands still until the press.
  await page.clock.pauseAt(Date.now() + 60_000);
  await page.evaluate(() => window.dispatchEvent(new Event('focus')));
  await signIn.click();
  await tell('app:openSession', { sessionId: 's_search' });
  expect(bridge.callsOf('auth:startLogin')).toEqual([]);

  await page.clock.fastForward(FOCUS_GUARD_MS);
  await page.clock.resume();
  await signIn.click();
  expect(await registration(host.deviceId)).toMatchObject({
    name: 'Test computer',
    platform: 'linux',
    client_version: 'desktop/1.2.3',
  });
  await expect.poll(() => signIn.count()).toBe(0);
  await expect.poll(() => new URL(page.url()).hash).toBe('#/sessions/s_search');
  expect(bridge.callsOf('app:setLanguage')).toEqual([{ lang: 'en' }]);
  await page.getByRole('button', { name: 'Hide sidebar' }).waitFor();
  await page.waitForLoadState('networkidle');

  await changeSignIn(false);
  await signIn.waitFor();
  expect(await page.getByRole('status').textContent()).toBe('');
  expect(problems).toEqual([]);
});

it('says once that this device was removed, and signs in as a new one', async () => {
  const { page, host, signIn, changeSignIn } = await openPage({ isSignedIn: true });
  const device = await registration(host.deviceId);
  await page.evaluate(() => (location.hash = '#/sessions/s_search'));
  device.revoked = true;
  await page.reload();

  await page.getByText('This device was removed. Please sign in again.').waitFor();
  expect(host.deviceId).not.toBe(device.client_device_id);
  await changeSignIn(true);
  await registration(host.deviceId);
  expect(new URL(page.url()).hash).toBe('#/');
  await changeSignIn(false);
  await signIn.waitFor();
  expect(await page.getByRole('status').textContent()).toBe('');
});

it('shows the gate when the user has signed out while the page still asked', async () => {
  const { page, signIn } = await openPage({ isSignedIn: true, leavesAtStart: true });
  await signIn.waitFor();
  // The host's answer, which is older, arrives last.
  await page.waitForTimeout(500);
  expect(await signIn.count()).toBe(1);
});

it('offers to start again when the host doesn’t answer', async () => {
  const { page } = await openPage({ isHostDown: true });
  await page.getByRole('alert').waitFor();
  await Promise.all([
    page.waitForEvent('load'),
    page.getByRole('button', { name: 'Retry' }).click(),
  ]);
});
