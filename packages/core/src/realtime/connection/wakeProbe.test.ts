import { expect, it, vi } from 'vitest';
import { createFakeScheduler } from '../../testing/fakeScheduler.ts';
import { createWakeProbe, type WakeReason } from './wakeProbe.ts';

function setUp(isHostUp?: () => boolean) {
  const scheduler = createFakeScheduler();
  const sendPing = vi.fn();
  const onEnd = vi.fn();
  const checkHost = isHostUp && vi.fn(async () => isHostUp());
  const probe = createWakeProbe({ scheduler, checkHost, sendPing, onEnd });
  return { scheduler, sendPing, onEnd, checkHost, probe };
}

it.each<{ reason: WakeReason; host: string; outcome: string; ms: number }>([
  { reason: 'foreground', host: 'up', outcome: 'reconnect', ms: 30_000 },
  { reason: 'resume', host: 'up', outcome: 'silent-socket', ms: 500 },
  { reason: 'resume', host: 'down', outcome: 'reconnect', ms: 2000 },
  { reason: 'resume', host: 'out of reach', outcome: 'reconnect', ms: 2000 },
  { reason: 'network-changed', host: 'up', outcome: 'silent-socket', ms: 2500 },
  { reason: 'network-changed', host: 'down', outcome: 'reconnect', ms: 3000 },
])(
  '$reason with the host $host: $outcome after $ms ms of silence',
  async ({ reason, host, ...end }) => {
    const { scheduler, onEnd, probe } = setUp(() => {
      if (host === 'out of reach') throw new TypeError('Failed to fetch');
      return host === 'up';
    });
    probe.start(reason);
    await scheduler.advance(60_000);
    expect(onEnd.mock.calls).toEqual([[{ reason, ...end }]]);
  },
);

it('takes no message for an answer that was under way before the wake-up', async () => {
  const { scheduler, onEnd, probe } = setUp();
  probe.start('resume');
  await scheduler.advance(299);
  probe.noteTraffic();
  expect(onEnd).not.toHaveBeenCalled();
  await scheduler.advance(1);
  probe.noteTraffic();
  expect(onEnd).toHaveBeenCalledWith({ reason: 'resume', outcome: 'alive', ms: 300 });
  expect(scheduler.pendingCount()).toBe(0);
});

it('becomes as strict as the strictest reason that joins it', async () => {
  const { scheduler, onEnd, probe } = setUp();
  probe.start('foreground');
  await scheduler.advance(5000);
  probe.start('resume');
  await scheduler.advance(2000);
  expect(onEnd).toHaveBeenCalledWith({ reason: 'foreground', outcome: 'reconnect', ms: 7000 });
});

it('ignores the answer of a host that was asked by an earlier probe', async () => {
  const host = Promise.withResolvers<boolean>();
  const scheduler = createFakeScheduler();
  const onEnd = vi.fn();
  const checkHost = () => host.promise;
  const probe = createWakeProbe({ scheduler, checkHost, sendPing: vi.fn(), onEnd });
  probe.start('resume');
  await scheduler.advance(1000);
  probe.cancel();
  probe.start('foreground');
  host.resolve(true);
  await scheduler.advance(1000);
  expect(onEnd).not.toHaveBeenCalled();
});
