import type { BillingOrder } from '@qd/contracts/billing.ts';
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
  let cursor: string | undefined;
  for (let page = 0; page < MAX_PAGES; page += 1) {
    const request = { ...query, limit: PAGE_SIZE, ...(cursor && { cursor }) };
    const { orders = [], next_cursor } = await call('billing.ListOrders', request);
    found.push(...orders);
    if (!next_cursor) break;
    cursor = next_cursor;
  }
  return found;
}
