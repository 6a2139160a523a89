import { expect, it, onTestFinished } from 'vitest';
import { agreeToTasks } from './agreeToTasks.ts';
import { openWebApp } from './openWebApp.ts';

it('sends what waited for a plan once a late payment arrives, and takes one payment', async () => {
  let aheadMs = 0;
  const app = await openWebApp({ pace: 0, now: () => Date.now() + aheadMs });
  onTestFinished(app.close);
  const page = await app.signIn();
  await page.getByPlaceholder('Do anything').waitFor();
  app.service.switches.set({ planMissing: true });
  await page.reload();
  await page.getByPlaceholder('Do anything').waitFor();
  await page.keyboard.type('Say hello');
  await page.keyboard.press('Enter');
  await agreeToTasks(page);
  await page.waitForURL('**/#/pending/*');

  const payable = () => {
    const orders = app.service.state.table<{ pay_until?: string }>('orders');
    return [...orders.values()].filter(({ pay_until }) => pay_until).length;
  };
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
  await press('Upgrade');
  await press('Subscribe');
  await page.waitForURL('**/console/payment?*');
  await page.goBack();
  await page.waitForURL('**/#/pending/*');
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
