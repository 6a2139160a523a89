import type { CreateOrderResponse } from '@qd/contracts/billing.ts';
import { randomId } from '@qd/browser/randomId.ts';
import { isRecord, recordOf } from '@qd/core/json.ts';

// Whoever asks twice for the same plan in the same region is led to one order and one payment page,
// also after closing the sheet or giving up on that page in between. The service knows them again by
// the key that goes along.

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
  /** Where the keys outlive the page, which a payment page may replace. */
  storage: Pick<Storage, 'getItem' | 'setItem'>;
}

const STORAGE_KEY = 'qd.plus.orders';

/** How long an order can be paid where the service doesn’t say. */
const USUAL_LIFE_MS = 30 * 60_000;

export function createOrderKeys({ newKey, now, storage }: OrderKeysOptions) {
  const keys = readKeys(storage);

  function set(choice: OrderChoice, key: OrderKey): void {
    keys.set(idOf(choice), key);
    save();
  }

  function save(): void {
    try {
      storage.setItem(STORAGE_KEY, JSON.stringify(Object.fromEntries(keys)));
    } catch {
      // Without storage they last as long as the page.
    }
  }

  /** The key to order under. */
  function keyFor(choice: OrderChoice): string {
    const known = keys.get(idOf(choice));
    if (known && known.endsAt > now()) return known.key;
    const key = newKey();
    set(choice, { key, endsAt: now() + USUAL_LIFE_MS });
    return key;
  }

  /** The service has made the order, or found it again. */
  function keep(choice: OrderChoice, { order, pay_url_expires_at }: CreateOrderResponse): void {
    const known = keys.get(idOf(choice));
    if (!known) return;
    const end = Date.parse(pay_url_expires_at ?? '');
    set(choice, {
      key: known.key,
      orderNo: order.order_no,
      endsAt: Number.isNaN(end) ? known.endsAt : end,
    });
  }

  /** The service has refused the order: the next one is another. One that it made can still be paid. */
  function drop(choice: OrderChoice): void {
    if (!keys.get(idOf(choice))?.orderNo) keys.delete(idOf(choice));
    save();
  }

  /** The order is closed or refunded. */
  function end(orderNo: string): void {
    for (const [id, known] of keys) if (known.orderNo === orderNo) keys.delete(id);
    save();
  }

  function clear(): void {
    keys.clear();
    save();
  }

  return { keyFor, keep, drop, end, clear };
}

function idOf({ planId, geo = '' }: OrderChoice): string {
  return JSON.stringify([planId, geo]);
}

/** Anything may have written there, so only what has the form of a key counts. */
function readKeys(storage: OrderKeysOptions['storage']): Map<string, OrderKey> {
  let text: string | null = null;
  try {
    text = storage.getItem(STORAGE_KEY);
  } catch {
    // No storage, no keys.
  }
  const entries = Object.entries(recordOf(text)).filter(
    (entry): entry is [string, OrderKey & Record<string, unknown>] =>
      isRecord(entry[1]) && typeof entry[1].key === 'string' && typeof entry[1].endsAt === 'number',
  );
  return new Map(entries);
}

/** Of this tab. They outlive the sheet that orders. */
export const orderKeys = createOrderKeys({
  newKey: randomId,
  now: Date.now,
  storage: {
    getItem: (key) => sessionStorage.getItem(key),
    setItem: (key, value) => sessionStorage.setItem(key, value),
  },
});
