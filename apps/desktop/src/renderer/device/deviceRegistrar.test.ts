/*
 * Checks when a computer is registered with the service, retried, looked at again or replaced.
 * startRegistrar wires a registrar to a fake bridge, a stubbed fetch and a fake scheduler that
 * supplies both clock and timers, so long waits pass at once. Each request is recorded with its
 * time, token and body, and most tests compare the whole list of times, which also proves that no
 * further request was made.
 */
import { createFakeScheduler } from '@qd/core/testing/fakeScheduler.ts';
import { expect, it, vi } from 'vitest';
import { createDeviceRegistrar } from './deviceRegistrar.ts';
import { createRegisteredDevice } from './registeredDevice.ts';
import { createFakeBridge } from '../testing/fakeBridge.ts';

const registered = () => Response.json({ device_id: 'dev_1' });
/**
 * Without a reason, JSON leaves the field out, and the refusal reads as one of the token. With
 * 'device_revoked' the same 401 means that the device was removed.
 */
const refused = (reason?: string) =>
  Response.json({ code: 'UNAUTHENTICATED', details: { reason } }, { status: 401 });
const failing = () => new Response(null, { status: 503 });

/** Answers the registrations in their order, then with success. */
function startRegistrar(...answers: (Response | Promise<Response>)[]) {
  const scheduler = createFakeScheduler();
  const requests: { atMs: number; authorization: string | null; body: Record<string, string> }[] =
    [];
  // Takes one prepared answer for each request. A promise among them keeps its run open until the
  // test settles it, and once the list is empty each request succeeds.
  vi.stubGlobal('fetch', async (_url: string, { headers, body }: RequestInit) => {
    const authorization = new Headers(headers).get('Authorization');
    requests.push({ atMs: scheduler.now(), authorization, body: JSON.parse(body as string) });
    return (await answers.shift()) ?? registered();
  });
  const bridge = createFakeBridge({
    'app:getInfo': () => ({ version: '1', platform: 'darwin', languages: [] }),
    'app:getDeviceId': () => 'd-1',
    'app:getDeviceName': () => 'Mac',
    'app:getHardwareKey': ({ userId }) => (userId === 'u1' ? 'a1'.repeat(32) : undefined),
  });
  const device = createRegisteredDevice();
  const revoke = vi.fn(async () => 'd-2');
  const log = vi.fn();
  const registrar = createDeviceRegistrar({
    bridge,
    apiBase: 'https://app.test/api',
    clientVersion: 'desktop/1',
    // The two token names let the Authorization header show whether a forced renewal was asked
    // for.
    getToken: async (force) => ({
      access_token: force ? 'fresh' : 'held',
      expires_at: Infinity,
      user_id: 'u1',
    }),
    revoke,
    log,
    onDevice: device.set,
    setTimer: scheduler.setTimeout,
    now: scheduler.now,
  });
  // In seconds, so 155000 ms reads as 155.
  const times = () => requests.map(({ atMs }) => atMs / 1000);
  return { registrar, device: device.port, scheduler, requests, times, revoke, log };
}

it('registers this computer and tells its id, until the user signs out', async () => {
  const { registrar, device, scheduler, requests } = startRegistrar();
  registrar.register();
  // Advancing by zero moves no time but lets the run that register began go through its awaits.
  await scheduler.advance(0);
  expect(device.current()).toBe('dev_1');
  expect(requests.map(({ body }) => body)).toEqual([
    {
      client_device_id: 'd-1',
      name: 'Mac',
      platform: 'macos',
      client_version: 'desktop/1',
      hardware_key: 'a1'.repeat(32),
    },
  ]);

  registrar.stop();
  expect(device.current()).toBeNull();
});

it('tries a failed registration three more times, unless the user signs out', async () => {
  const { registrar, scheduler, times, log } = startRegistrar(
    ...Array.from({ length: 6 }, failing),
  );
  registrar.register();
  await scheduler.advance(1_000_000);
  // The waits between tries are 5, 30 and 120 seconds, which add up to 5, 35 and 155. After the
  // fourth failure nothing more is sent, although the clock runs on to 1000.
  expect(times()).toEqual([0, 5, 35, 155]);
  expect(log.mock.calls[0]).toEqual(['[device] 登记失败：ApiError']);

  registrar.register();
  await scheduler.advance(0);
  // The try at 1000 has failed and its next would be due at 1005; stopping cancels it.
  registrar.stop();
  await scheduler.advance(1_000_000);
  expect(times()).toEqual([0, 5, 35, 155, 1000]);
});

it('folds whatever is asked during a run into one run after it', async () => {
  const first = Promise.withResolvers<Response>();
  const { registrar, scheduler, times } = startRegistrar(first.promise);
  registrar.register();
  await scheduler.advance(0);
  // Three requests while the first answer is still open. None starts a run beside it.
  registrar.register();
  registrar.recheck({ immediate: true });
  registrar.recheck();
  expect(times()).toEqual([0]);

  first.resolve(registered());
  await scheduler.advance(1_000_000);
  // The single following run starts as soon as the first ends, before the clock moves, hence the
  // second 0.
  expect(times()).toEqual([0, 0]);
});

it('looks again after a refused token once a minute, at once for a removed device', async () => {
  const { registrar, scheduler, times } = startRegistrar(registered(), failing());
  registrar.register();
  await scheduler.advance(59_999);
  // At 59.999 seconds this is ignored, being less than a minute after the run at 0. The one at 60
  // goes through.
  registrar.recheck();
  await scheduler.advance(1);
  registrar.recheck();
  await scheduler.advance(30_000);
  // Only 30 seconds after the last run, but immediate skips the minute's limit.
  registrar.recheck({ immediate: true });
  await scheduler.advance(1_000_000);
  // The run at 60 fails, yet there is none at 65: a failed recheck isn't retried as a failed
  // register is.
  expect(times()).toEqual([0, 60, 90]);
});

it('tries an expired token’s registration again with a fresh one', async () => {
  const { registrar, device, scheduler, requests, revoke } = startRegistrar(refused());
  registrar.register();
  await scheduler.advance(0);
  const tokens = requests.map(({ authorization }) => authorization);
  // The second request follows at once, without the five-second wait of other failures.
  expect(tokens).toEqual(['Bearer held', 'Bearer fresh']);
  expect(device.current()).toBe('dev_1');
  expect(revoke).not.toHaveBeenCalled();
});

it('makes this computer a new device when the service has removed it, once', async () => {
  const late = Promise.withResolvers<Response>();
  const { registrar, device, scheduler, times, revoke } = startRegistrar(
    refused('device_revoked'),
    late.promise,
  );
  registrar.register();
  await scheduler.advance(1_000_000);
  expect(revoke).toHaveBeenCalledOnce();
  // After revoke the registrar sends nothing by itself, and no device id is told.
  expect([times(), device.current()]).toEqual([[0], null]);

  // A removal that is told after the sign-out belongs to the user before.
  registrar.register();
  await scheduler.advance(0);
  // Signing out comes before the answer, so the removal that arrives next must not call revoke a
  // second time.
  registrar.stop();
  late.resolve(refused('device_revoked'));
  await scheduler.advance(1_000_000);
  expect(revoke).toHaveBeenCalledOnce();
});
