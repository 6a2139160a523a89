import type { CreateOrderResponse } from '@qd/contracts/billing.ts';
import { randomId } from '@qd/browser/randomId.ts';

// Whoever asks twice for the same plan in the same region is led to one order and one payment page,
// also after closing the sheet in between. The service knows them again by the key that goes along.

interface OrderKey {
  key: string;
  /** Known once the service has answered. */
  orderNo?: string;
  /** From then on nothing can be paid under this key. */
  endsAt: number;
}

export interface OrderChoice {
  planId: string;
  geo?: string | undefined;
}

export interface OrderKeysOptions {
  newKey: () => string;
  /** Wall-clock time in milliseconds. */
  now: () => number;
}

/** How long an order can be paid where the service doesn’t say. */
const USUAL_LIFE_MS = 30 * 60_000;

export function createOrderKeys({ newKey, now }: OrderKeysOptions) {
  const keys = new Map<string, OrderKey>();

  /** The key to order under. */
  function keyFor(choice: OrderChoice): string {
    const known = keys.get(idOf(choice));
    if (known && known.endsAt > now()) return known.key;
    const key = newKey();
    keys.set(idOf(choice), { key, endsAt: now() + USUAL_LIFE_MS });
    return key;
  }

  /** The service has made the order, or found it again. */
  function keep(choice: OrderChoice, { order, pay_url_expires_at }: CreateOrderResponse): void {
    const known = keys.get(idOf(choice));
    if (!known) return;
    const end = Date.parse(pay_url_expires_at ?? '');
    keys.set(idOf(choice), {
      key: known.key,
      orderNo: order.order_no,
      endsAt: Number.isNaN(end) ? known.endsAt : end,
    });
  }

  /** The service has refused the order: the next one is another. One that it made can still be paid. */
  function drop(choice: OrderChoice): void {
    if (!keys.get(idOf(choice))?.orderNo) keys.delete(idOf(choice));
  }

  /** The order is closed or refunded. */
  function end(orderNo: string): void {
    for (const [id, known] of keys) if (known.orderNo === orderNo) keys.delete(id);
  }

  return { keyFor, keep, drop, end, clear: () => keys.clear() };
}

export type OrderKeys = ReturnType<typeof createOrderKeys>;

function idOf({ planId, geo = '' }: OrderChoice): string {
  return JSON.stringify([planId, geo]);
}

/** Of this page. They outlive the sheet that orders. */
export const orderKeys = createOrderKeys({ newKey: randomId, now: Date.now });
