import { startLocalService, type LocalService } from '@qd/local-service';
import { chromium, type Browser } from 'playwright';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { chromiumOptions } from '../tools/chromium.ts';
import { serveWeb, type WebServer } from '../tools/serveWeb.ts';
import { agreeToTasks } from './agreeToTasks.ts';

vi.setConfig({ testTimeout: 60_000 });

let browser: Browser;
let service: LocalService;
let server: WebServer;
let aheadMs = 0;

beforeAll(async () => {
  browser = await chromium.launch(chromiumOptions);
  service = await startLocalService({ log: () => {}, pace: 0, now: () => Date.now() + aheadMs });
  server = await serveWeb({ serviceUrl: service.url, port: 0 });
});
afterAll(() => Promise.all([browser.close(), server.close(), service.close()]));

it('sends what waited for a plan once a late payment arrives, and takes one payment', async () => {
  const page = await browser.newPage();
  await page.goto(server.url);
  await page.getByRole('button', { name: 'Continue with Tolvenar' }).click();
  await page.getByPlaceholder('Do anything').waitFor();
  service.switches.set({ planMissing: true });
  await page.reload();
  await page.getByPlaceholder('Do anything').waitFor();
  await page.keyboard.type('Say hello');
  await page.keyboard.press('Enter');
  await agreeToTasks(page);
  await page.waitForURL('**/#/held');

  const payable = () => {
    const orders = service.state.table<{ pay_until?: string }>('orders');
    return [...orders.values()].filter(({ pay_until }) => pay_until).length;
  };
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
  await press('Upgrade');
  await press('Subscribe');
  await page.waitForURL('**/console/payment?*');
  await page.goBack();
  await page.waitForURL('**/#/held');
  await page.goForward();
  await press('Cancel');
  await page.getByRole('heading', { name: 'Payment cancelled' }).waitFor();
  await press('Resubscribe');
  await press('Subscribe');
  await press('Pay in 60 s');
  await page.getByRole('heading', { name: 'Confirming payment' }).waitFor();
  expect(payable()).toBe(1);

  aheadMs += 60_000;
  await page.getByText('Got it: “Say hello”.').waitFor();
  expect(payable()).toBe(1);
});
