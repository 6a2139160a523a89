import { expect, it, vi } from 'vitest';
import { hearServiceTime, serviceNow } from './serviceClock.ts';

const HOUR_MS = 3_600_000;
const answerAt = (ms: number) =>
  new Response('', { headers: { Date: new Date(ms).toUTCString() } });

it('follows the service, however wrong the computer’s clock is or becomes', () => {
  vi.useFakeTimers({ now: Date.parse('2026-12-30T12:00:00.900Z') });
  const real = Date.now();
  const clockRuns = (offMs: number) => {
    vi.setSystemTime(real + offMs);
    hearServiceTime(answerAt(real));
    return serviceNow() - real;
  };
  expect(clockRuns(0)).toBe(0);
  expect(Math.abs(clockRuns(24 * HOUR_MS))).toBeLessThan(1000);
  expect(Math.abs(clockRuns(24 * HOUR_MS + 2000))).toBeLessThan(3000);
  expect(Math.abs(clockRuns(-HOUR_MS))).toBeLessThan(1000);
  expect(clockRuns(0)).toBe(0);

  hearServiceTime(new Response());
  expect(serviceNow()).toBe(Date.now());
  vi.useRealTimers();
});
