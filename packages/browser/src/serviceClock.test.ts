import { expect, it, onTestFinished, vi } from 'vitest';
import { hearServiceTime, missServiceTime, serviceNow } from './serviceClock.ts';

const HOUR_MS = 3_600_000;
const answerAt = (ms: number) =>
  new Response('', { headers: { Date: new Date(ms).toUTCString() } });

it('follows the service, however wrong the computer’s clock is or becomes', () => {
  vi.useFakeTimers({ now: Date.parse('2026-12-30T12:00:00.900Z') });
  onTestFinished(() => void vi.useRealTimers());
  const real = Date.now();
  const offAfter = (offMs: number, { isHeard }: { isHeard: boolean }) => {
    vi.setSystemTime(real + offMs);
    if (isHeard) hearServiceTime(answerAt(real));
    return Math.abs(serviceNow() - real);
  };
  expect(offAfter(0, { isHeard: true })).toBe(0);
  for (const offMs of [24 * HOUR_MS, 24 * HOUR_MS + 2000, -HOUR_MS, 2 * HOUR_MS, 0]) {
    expect(offAfter(offMs, { isHeard: false })).toBeLessThan(3000);
    expect(offAfter(offMs, { isHeard: true })).toBeLessThan(3000);
  }
  hearServiceTime(new Response());
  expect(Math.abs(serviceNow() - Date.now())).toBeLessThan(1000);
});

it('believes the computer’s clock after a sleep when nobody else tells the time', () => {
  vi.useFakeTimers({ now: Date.parse('2026-12-30T12:00:00.000Z') });
  onTestFinished(() => void vi.useRealTimers());
  hearServiceTime(answerAt(Date.now()));
  const awake = Date.now() + 8 * HOUR_MS;
  vi.setSystemTime(awake);
  missServiceTime();
  expect(serviceNow()).toBe(awake);
  vi.setSystemTime(awake - HOUR_MS);
  missServiceTime();
  expect(serviceNow(), 'no sleep sets a clock back').toBe(awake);
});
