import { serviceNow } from '@qd/browser/serviceClock.ts';
import type { CreateOrderResponse } from '@qd/contracts/billing.ts';
import { randomId } from '@qd/browser/randomId.ts';
import { isRecord, recordOf } from '@qd/core/json.ts';

// Whoever asks twice for the same plan in the same region is led to one order and one payment page,
// also after closing the sheet or giving up on that page in between, and in another tab. The service
// knows them again by the key that goes along.

interface OrderKey {
  key: string;
  /** Known once the service has answered. */
  orderNo?: string;
  /** From then on nothing can be paid under this key. */
  endsAt: number;
}

export interface OrderChoice {
  userId: string;
  planId: string;
  geo?: string | undefined;
}

export interface OrderKeysOptions {
  newKey: () => string;
  /** The service's time in milliseconds. */
  now: () => number;
  /** Shared with the other tabs, which may change it at any time. */
  storage: Pick<Storage, 'getItem' | 'setItem'>;
}

const STORAGE_KEY = 'qd.plus.orders';

/** How long an order can be paid where the service doesn’t say. */
const USUAL_LIFE_MS = 30 * 60_000;

export function createOrderKeys({ newKey, now, storage }: OrderKeysOptions) {
  let keys = new Map<string, OrderKey>();
  /** False once the storage is full or closed: then it lacks what this page knows. */
  let isStored = true;

  /** Those under which something can still be paid. */
  function read(): Map<string, OrderKey> {
    const known = (isStored && readKeys(storage)) || keys;
    keys = new Map([...known].filter(([, { endsAt }]) => endsAt > now()));
    return keys;
  }

  function set(choice: OrderChoice, key: OrderKey): void {
    read().set(idOf(choice), key);
    save();
  }

  function save(): void {
    try {
      storage.setItem(STORAGE_KEY, JSON.stringify(Object.fromEntries(keys)));
      isStored = true;
    } catch {
      // They last as long as the page.
      isStored = false;
    }
  }

  /** The key to order under. */
  function keyFor(choice: OrderChoice): string {
    const known = read().get(idOf(choice));
    if (known) return known.key;
    const key = newKey();
    set(choice, { key, endsAt: now() + USUAL_LIFE_MS });
    return key;
  }

  /** The service has made the order, or found it again. */
  function keep(choice: OrderChoice, { order, pay_url_expires_at }: CreateOrderResponse): void {
    const known = read().get(idOf(choice));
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
    if (!read().get(idOf(choice))?.orderNo) keys.delete(idOf(choice));
    save();
  }

  /** The order is closed or refunded. */
  function end(orderNo: string): void {
    for (const [id, known] of read()) if (known.orderNo === orderNo) keys.delete(id);
    save();
  }

  function clear(): void {
    keys.clear();
    save();
  }

  /** Whether a payment may still arrive, from wherever it is made. */
  function isPayable(): boolean {
    return [...read().values()].some(({ orderNo }) => orderNo !== undefined);
  }

  return { keyFor, keep, drop, end, clear, isPayable };
}

function idOf({ userId, planId, geo = '' }: OrderChoice): string {
  return JSON.stringify([userId, planId, geo]);
}

/** Anything may have written there, so only what has the form of a key counts. */
function readKeys(storage: OrderKeysOptions['storage']): Map<string, OrderKey> | undefined {
  let text: string | null;
  try {
    text = storage.getItem(STORAGE_KEY);
  } catch {
    return undefined;
  }
  const entries = Object.entries(recordOf(text)).filter(
    (entry): entry is [string, OrderKey & Record<string, unknown>] =>
      isRecord(entry[1]) && typeof entry[1].key === 'string' && typeof entry[1].endsAt === 'number',
  );
  return new Map(entries);
}

/** Of this browser. They outlive the sheet that orders. */
export const orderKeys = createOrderKeys({
  newKey: randomId,
  now: serviceNow,
  storage: {
    getItem: (key) => sessionStorage.getItem(key) ?? localStorage.getItem(key),
    setItem(key, value) {
      try {
        localStorage.setItem(key, value);
        sessionStorage.removeItem(key);
      } catch {
        // It is full. The payment page takes this one's place, and leads back to the same tab.
        sessionStorage.setItem(key, value);
      }
    },
  },
});
