/*
 * Checks which order key a choice of user, plan and region gets over time. Every test builds its
 * own clock, key counter and storage through `setUp`, so the number in a key tells how many were
 * made before it. A repeated number means the order was found again, a higher one that a new order
 * begins.
 */
import { expect, it } from 'vitest';
import { createOrderKeys } from './order.ts';

const MINUTE = 60_000;
const frankfurt = { userId: 'u1', planId: 'plus', geo: 'de' };
const singapore = { ...frankfurt, geo: 'sg' };

function setUp() {
  let count = 0;
  const clock = { now: Date.parse('2026-12-30T12:00:00Z') };
  const stored = new Map<string, string>();
  const disk = { isFull: false };
  // Pages opened here share the storage, clock and counter but each holds its own keys in memory,
  // as two tabs do.
  const openPage = () =>
    createOrderKeys({
      newKey: () => `k${(count += 1)}`,
      now: () => clock.now,
      storage: {
        getItem: (key) => stored.get(key) ?? null,
        setItem(key, value) {
          if (disk.isFull) throw new DOMException('Full', 'QuotaExceededError');
          stored.set(key, value);
        },
      },
    });
  const answer = (order_no: string, minutes?: number) => ({
    order: { order_no },
    pay_url: 'https://pay.example/',
    ...(minutes && { pay_url_expires_at: new Date(clock.now + minutes * MINUTE).toISOString() }),
  });
  return { keys: openPage(), openPage, stored, disk, clock, answer };
}

it('orders under one key for a plan and region as long as the first order can be paid', () => {
  const { keys, clock, answer } = setUp();
  expect(keys.keyFor(frankfurt)).toBe('k1');
  keys.keep(frankfurt, answer('o1', 45));

  expect(keys.keyFor(singapore)).toBe('k2');
  clock.now += 44 * MINUTE;
  expect(keys.keyFor(frankfurt)).toBe('k1');
  // Singapore got no answer, so k2 ended after 30 minutes, while Frankfurt's k1 runs for the 45 of
  // its payment page.
  expect(keys.keyFor(singapore)).toBe('k3');
  // At exactly 45 minutes the end is no longer later than now, so k1 is gone.
  clock.now += MINUTE;
  expect(keys.keyFor(frankfurt)).toBe('k4');
});

it('begins a new order once the one before is closed, refused or another user’s', () => {
  const { keys, answer } = setUp();
  keys.keyFor(frankfurt);
  keys.keep(frankfurt, answer('o1'));
  keys.end('another');
  expect(keys.keyFor(frankfurt)).toBe('k1');
  keys.end('o1');
  expect(keys.keyFor(frankfurt)).toBe('k2');
  keys.drop(frankfurt);
  expect(keys.keyFor(frankfurt)).toBe('k3');
  keys.clear();
  expect(keys.keyFor(frankfurt)).toBe('k4');
});

it('keeps to one order although the storage is full, and forgets it with its end', () => {
  const { keys, disk, answer } = setUp();
  keys.keyFor(singapore);
  disk.isFull = true;
  expect([keys.keyFor(frankfurt), keys.keyFor(frankfurt)]).toEqual(['k2', 'k2']);
  keys.keep(frankfurt, answer('o1'));
  keys.end('o1');
  // After the failed write the page reads its memory, which still has k1 for Singapore from
  // before.
  expect([keys.keyFor(frankfurt), keys.keyFor(singapore)]).toEqual(['k3', 'k1']);
  disk.isFull = false;
  expect(keys.keyFor(frankfurt)).toBe('k3');
});

it('finds the order again in another tab, for the same user', () => {
  const { keys, openPage, stored, answer } = setUp();
  const other = openPage();
  keys.keyFor(frankfurt);
  keys.keep(frankfurt, answer('o1'));
  expect(other.keyFor(frankfurt)).toBe('k1');
  expect(other.isPayable()).toBe(true);
  expect(other.keyFor({ ...frankfurt, userId: 'u2' })).toBe('k2');
  other.end('o1');
  // The second user's k2 remains, but without an order number it doesn't count as payable.
  expect(keys.isPayable()).toBe(false);
  expect(keys.keyFor(frankfurt)).toBe('k3');

  // Both entries lack the form of a key, one with a number as its key and one null, so they are
  // skipped without an error.
  for (const name of stored.keys())
    stored.set(name, '{"[\\"u1\\",\\"plus\\",\\"de\\"]":{"key":7},"a":null}');
  expect(openPage().keyFor(frankfurt)).toBe('k4');
});
