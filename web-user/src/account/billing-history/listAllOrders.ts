import type { BillingOrder } from '@qd/contracts/billing.ts';
import { readPages } from '@qd/core/api/pages.ts';
import type { Services } from '#app/services/services.ts';
import type { BillingRange } from './billingRange.ts';

const PAGE_SIZE = 100;
const MAX_PAGES = 50;

/** The orders within a query of `billingQuery`, up to 5000. */
export async function listAllOrders(
  call: Services['call'],
  query: BillingRange,
): Promise<BillingOrder[]> {
  const found: BillingOrder[] = [];
  const load = (cursor?: string) =>
    call('billing.ListOrders', { ...query, limit: PAGE_SIZE, cursor });
  for await (const { orders = [] } of readPages(load, { maxPages: MAX_PAGES })) {
    found.push(...orders);
  }
  return found;
}
