import { createTokenCustody } from '@qd/desktop/main/auth/tokenCustody.ts';
import { createHostToken } from '@qd/desktop/renderer/sign-in/hostToken.ts';
import { clearWebAuth } from '@qd/web-user/app/platform/auth/webAuthStore.ts';
import { createHostAuth } from '@qd/web-user/app/platform/auth/hostAuth.ts';
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';

// Host and page each judge how long a token is good, and the service alone decides. Here they live through
// a day on a computer whose clock is wrong.

const MINUTE_MS = 60_000;
const TOKEN_SECONDS = 3600;

beforeEach(() => {
  clearWebAuth();
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
});

/** A computer, and the service that its user is signed in to. */
async function startComputer() {
  // What neither a wrong clock nor a sleep changes.
  const real = { sleptMs: 0 };
  const startedMs = performance.now();
  const realMs = () => performance.now() - startedMs + real.sleptMs;
  const endsMs = new Map<string, number>();
  const issue = () => {
    const claims = { user_id: 'u1', number: endsMs.size };
    const access_token = `.${Buffer.from(JSON.stringify(claims)).toString('base64url')}.`;
    endsMs.set(access_token, realMs() + TOKEN_SECONDS * 1000);
    return { access_token, refresh_token: 'r', expires_in: TOKEN_SECONDS };
  };
  const custody = createTokenCustody({
    gateway: {
      redeemCode: async () => issue(),
      refresh: async () => issue(),
      exchange: async () => issue(),
      revoke: async () => {},
    },
    store: { get: async () => 'r', set: async () => {}, delete: async () => {} },
    deviceId: async () => 'd1',
    onEnd: () => expect.unreachable(),
    log: () => {},
    uptimeMs: realMs,
  });
  await custody.restore();

  const hostToken = createHostToken({
    getToken: custody.getToken,
    push: (token) => auth.setToken(token),
  });
  const auth = createHostAuth(hostToken);
  return {
    /** Whether the service takes what the page, or else the host, signs a request with now. */
    isTaken: async (who: { getToken: () => Promise<{ access_token: string } | null> }) =>
      endsMs.get((await who.getToken())!.access_token)! > realMs(),
    auth,
    custody,
    countTokens: () => endsMs.size,
    setClock: (byMs: number) => vi.setSystemTime(Date.now() + byMs),
    /** Timers stand still meanwhile, and the time of day goes on. */
    sleep: (ms: number): void => {
      real.sleptMs += ms;
      vi.setSystemTime(Date.now() + ms);
    },
  };
}

it.each([
  { what: 'stays ten minutes slow', offBy: -10, setBy: 0, sleeps: 0 },
  { what: 'stays two hours slow', offBy: -120, setBy: 0, sleeps: 0 },
  { what: 'stays two hours fast', offBy: 120, setBy: 0, sleeps: 0 },
  { what: 'is set two hours back', offBy: 120, setBy: -120, sleeps: 0 },
  { what: 'is set two hours forward', offBy: -120, setBy: 120, sleeps: 0 },
  { what: 'is right, and the computer sleeps', offBy: 0, setBy: 0, sleeps: 70 },
])('signs every request so that the service takes it, when the clock $what', async (clock) => {
  vi.setSystemTime(Date.now() + clock.offBy * MINUTE_MS);
  const { auth, custody, isTaken, countTokens, setClock, sleep } = await startComputer();
  for (let minute = 0; minute < 300; minute += 1) {
    if (minute === 90) setClock(clock.setBy * MINUTE_MS);
    if (minute === 90) sleep(clock.sleeps * MINUTE_MS);
    const taken = [await isTaken(auth), await isTaken(custody)];
    expect([minute, ...taken]).toEqual([minute, true, true]);
    await vi.advanceTimersByTimeAsync(MINUTE_MS);
  }
  // One for the service and one for the gateway each hour, and one more for the clock or the sleep.
  expect(countTokens()).toBeLessThanOrEqual(14);
});
