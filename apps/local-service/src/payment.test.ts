/*
 * Plays a buyer against a local service that starts anew for each test: creates orders through the
 * client, presses the buttons of the payment page with plain GET requests, and reads the outcome
 * from the subscription and the list of orders. The service's clock is the real one plus
 * `aheadMs`, so setup, late payments and expiry need no real waiting. The tests of paging and of
 * deletion sign in with the client's default user instead, who already has orders and a plan.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { startLocalService, type LocalService } from './index.ts';
import { createTestClient, type TestClient } from './testing/client.ts';

let service: LocalService;
let client: TestClient;
let aheadMs = 0;
beforeEach(async () => {
  // The service reads this on every look at its clock, so it goes back to 0 before the next
  // service starts.
  aheadMs = 0;
  service = await startLocalService({ now: () => Date.now() + aheadMs });
  client = await createTestClient(service, { email: 'buyer@example.com' });
  await client.call('account.GetMe');
});
afterEach(() => service.close());

/**
 * It has both a query and a fragment, to show that the order number joins the query and leaves the
 * rest in place.
 */
const RETURN_URL = 'https://localhost:8443/app?a=1#/computer';

async function order(key: string, fields: object = {}) {
  const params = { plan_id: 'plus', kind: 'new', geo: 'us', return_url: RETURN_URL, ...fields };
  return client.call('billing.CreateOrder', params, { 'idempotency-key': key });
}

/** Presses a button of the payment page. Resolves to where it leads, or to what the page says. */
async function press(payUrl: string, decision: string, headers: Record<string, string> = {}) {
  // The payment address already has a query, hence the `&`. Redirects aren't followed, so that
  // their target can be read from the header.
  const answer = await fetch(`${payUrl}&decision=${decision}`, { redirect: 'manual', headers });
  return answer.headers.get('location') ?? /<h1>(.*?)<\/h1>/.exec(await answer.text())![1];
}

const planState = async () => (await client.call('billing.GetSubscription')).plus.state;
const statusOf = async (orderNo: string) =>
  (await client.call('billing.ListOrders')).orders.find(
    ({ order_no }: { order_no: string }) => order_no === orderNo,
  );

it('sets up the plan after a payment, and charges for one of two orders', async () => {
  const first = await order('k1');
  // The same idempotency key gives the same order again; another key makes a second one while the
  // first is still open.
  expect(await order('k1')).toEqual(first);
  const second = await order('k2', { geo: 'sg' });
  expect(second.order.order_no).not.toBe(first.order.order_no);

  expect(await press(first.pay_url, 'pay')).toBe(
    `https://localhost:8443/app?a=1&order_no=${first.order.order_no}#/computer`,
  );
  // The payment has arrived, but the plan stays pending for the eight seconds of the server's
  // setup.
  expect(await planState()).toBe('pending');
  expect(await client.call('billing.GetSubscription')).toMatchObject({
    ...{ region_display: 'Ashburn', environment_state: 'provisioning' },
    ...{ intro_renewal_price_cents: 4900, plan: { plan_id: 'plus' } },
  });
  // A pending plan already counts as a plan, so the payment of the second order closes that order
  // instead of charging for it.
  await press(second.pay_url, 'pay');
  expect(await statusOf(second.order.order_no)).toMatchObject({
    ...{ status: 'closed', closed_reason: 'already_subscribed' },
  });

  aheadMs += 8_000;
  expect(await planState()).toBe('active');
  await expect(order('k3')).rejects.toMatchObject({
    body: { code: 'CONFLICT', details: { reason: 'already_subscribed' } },
  });
});

it('takes a payment that arrives late, also after the user gave up', async () => {
  const { order: made, pay_url } = await order('k1');
  expect(await press(pay_url, 'cancel')).toContain(`order_no=${made.order_no}&pay=cancel#`);
  // Cancelling only leads back to the app. The order stays open and can still be paid.
  expect(await statusOf(made.order_no)).toMatchObject({ status: 'pending' });

  await press(pay_url, 'pay_late');
  // A late payment takes 60 seconds: at 59 nothing has happened yet, and one more second brings it
  // in.
  aheadMs += 59_000;
  expect(await planState()).toBe('none');
  aheadMs += 1_000;
  expect(await planState()).toBe('pending');
  // Pressing again on a paid order only shows its state.
  expect(await press(pay_url, 'pay')).toBe('Paid');
});

it('closes an order that nobody pays in time, and takes no payment for it', async () => {
  const { order: made, pay_url } = await order('k1');
  aheadMs += 30 * 60_000;
  // The page settles the order book before it looks at the button, so the order has expired by the
  // time the payment is considered.
  expect(await press(pay_url, 'pay')).toBe('The order is closed. Nothing was charged');
  expect(await statusOf(made.order_no)).toMatchObject({ closed_reason: 'expired' });
  expect(await planState()).toBe('none');
});

it('lets no other site pay in the user’s place or be led to', async () => {
  const { pay_url } = await order('k1');
  // With this header the decision is ignored and the order stays unpaid.
  await press(pay_url, 'pay', { 'sec-fetch-site': 'cross-site' });
  expect(await planState()).toBe('none');
  await expect(order('k2', { return_url: 'https://example.com/' })).rejects.toMatchObject({
    body: { details: { field: 'return_url' } },
  });
});

it.each([
  { geo: 'jp', limited_by: 'geo_sold_out' },
  { geo: 'atlantis', limited_by: 'geo_no_target' },
])('sells no server in $geo', async ({ geo, limited_by }) => {
  await expect(order('k1', { geo })).rejects.toMatchObject({
    body: { code: 'LIMIT_EXCEEDED', details: { limited_by } },
  });
});

it('sends a message that waited for a plan once the plan is there', async () => {
  service.switches.set({ planMissing: true });
  const { pay_url } = await order('k1');
  await press(pay_url, 'pay');
  // The switch hides plans, except for one that is pending, so the new plan shows although the
  // switch is still on.
  expect([await planState(), service.state.settings.planMissing]).toEqual(['pending', true]);
  aheadMs += 8_000;
  // The switch must be off by now, as it would hide an active plan.
  expect([await planState(), service.state.settings.planMissing]).toEqual(['active', false]);
});

it('stops a plan’s renewal and goes on with it', async () => {
  await expect(client.call('billing.CancelAtPeriodEnd')).rejects.toMatchObject({ status: 404 });
  const { pay_url } = await order('k1');
  await press(pay_url, 'pay');
  aheadMs += 8_000;
  // The order book's timer waits in real time and knows nothing of the moved clock. This read
  // makes the plan active before it is cancelled.
  await planState();
  await client.call('billing.CancelAtPeriodEnd');
  expect(await planState()).toBe('canceled_pending');
  await client.call('billing.ResumeSubscription');
  expect(await planState()).toBe('active');
});

it('lists orders page by page, the newest first', async () => {
  const lin = await createTestClient(service);
  const times: string[] = [];
  let cursor = '';
  do {
    // The first call has no cursor, and the loop ends with the page that names no next one. At 50
    // a page, 130 orders take at least three calls.
    const page = await lin.call('billing.ListOrders', { limit: 50, ...(cursor && { cursor }) });
    times.push(...page.orders.map(({ created_at }: { created_at: string }) => created_at));
    cursor = page.next_cursor ?? '';
  } while (cursor);
  expect(times).toHaveLength(130);
  // ISO times in one format sort as text in the order of time.
  expect(times).toEqual(times.toSorted().toReversed());
  const [newest, , oldest] = times;
  // The range runs from the third newest order to the newest and gives two of the three, so one of
  // its ends is left out.
  const some = await lin.call('billing.ListOrders', { from: oldest, to: newest });
  expect(some.orders).toHaveLength(2);
});

it('deletes a user’s data only after the phrase, and keeps the account', async () => {
  const lin = await createTestClient(service);
  const remove = (confirm: string) =>
    lin.call('account.DeleteKelvaneData', { user_id: lin.userId, confirm });
  await expect(remove('delete')).rejects.toMatchObject({ body: { details: { field: 'confirm' } } });
  await lin.call('account.UpdateProfile', { display_name: ' Mei ' });
  await remove('删除我的工作台数据');
  // The profile and the plan outlast the deletion, while the cloud server is gone.
  expect(await lin.call('account.GetMe')).toMatchObject({ display_name: 'Mei' });
  expect(await lin.call('billing.GetSubscription')).toMatchObject({ plus: { state: 'active' } });
  const { workspace_id } = await lin.call('workspace.Get');
  await expect(lin.call('lifecycle.GetEnvironment', { workspace_id })).rejects.toMatchObject({
    status: 404,
  });
});
