import * as fc from 'fast-check';
import { expect, it } from 'vitest';
import { ApiError, NetworkError } from '../api/errors.ts';
import { createFakeRealtimeService } from '../testing/fakeRealtimeService.ts';
import { createFakeScheduler } from '../testing/fakeScheduler.ts';
import { RealtimeClient } from './client.ts';
import type { HistoryWindowInfo } from './subscription/historyWindow.ts';

const failures = {
  none: undefined,
  network: new NetworkError(),
  rateLimit: new ApiError('RATE_LIMITED', 'Slow down', 429, undefined, 3),
};

const step = fc.oneof(
  { weight: 4, arbitrary: fc.record({ do: fc.constant('append' as const), count: fc.nat(6) }) },
  { weight: 2, arbitrary: fc.record({ do: fc.constant('lose' as const) }) },
  { weight: 2, arbitrary: fc.record({ do: fc.constant('wait' as const), ms: fc.nat(20_000) }) },
  fc.record({ do: fc.constant('skipSeq' as const) }),
  fc.record({ do: fc.constant('repeat' as const), count: fc.nat(5) }),
  fc.record({ do: fc.constant('disconnect' as const), code: fc.constantFrom(1006, 1012) }),
  fc.record({
    do: fc.constant('history' as const),
    delayMs: fc.constantFrom(0, 50, 3000),
    failure: fc.constantFrom('none', 'network', 'rateLimit' as const),
  }),
  fc.record({ do: fc.constant('loadOlder' as const) }),
  fc.record({ do: fc.constant('reopen' as const) }),
  fc.record({ do: fc.constant('resubscribe' as const) }),
);
type Step = typeof step extends fc.Arbitrary<infer Value> ? Value : never;

it('delivers each event once and in order, whatever happens to the connection', async () => {
  await fc.assert(fc.asyncProperty(fc.nat(9), fc.array(step, { maxLength: 25 }), deliversAll), {
    numRuns: 300,
  });
});

async function deliversAll(storedBefore: number, steps: Step[]): Promise<void> {
  const scheduler = createFakeScheduler();
  const service = createFakeRealtimeService(scheduler);
  const client = new RealtimeClient({
    runtime: { socket: service.socket, scheduler },
    url: 'wss://example.test/v1/ws',
    token: () => 'token',
    deviceId: 'd1',
    clientVersion: 'test/1',
    ...{ serviceNow: Date.now, computerNow: Date.now },
    random: () => 0.5,
    fetchSince: service.fetchSince,
    fetchWindow: service.fetchWindow,
  });

  let seqs: number[] = [];
  let window: HistoryWindowInfo | undefined;
  const subscribe = () =>
    client.subscribeSession(
      's1',
      seqs.at(-1) ?? 0,
      {
        onPersistent: ({ seq }) => seqs.push(seq),
        onWindow: (info) => (window = info),
        onOlder(events, info) {
          seqs = [...events.map(({ seq }) => seq), ...seqs];
          window = info;
        },
      },
      { tail: true, window },
    );

  for (let count = 0; count < storedBefore; count += 1) service.append();
  let unsubscribe = subscribe();

  const play: { [Do in Step['do']]: (step: Extract<Step, { do: Do }>) => unknown } = {
    append({ count }) {
      for (let left = count; left > 0; left -= 1) service.append();
    },
    lose: () => service.append('lost'),
    wait: ({ ms }) => scheduler.advance(ms),
    skipSeq: service.skipSeq,
    repeat: ({ count }) => service.repeat(count),
    disconnect: ({ code }) => service.disconnect(code),
    history({ delayMs, failure }) {
      Object.assign(service.history, { delayMs, failure: failures[failure] });
    },
    loadOlder: () => void client.loadOlder('s1').catch(() => {}),
    reopen() {
      client.close();
      client.open();
    },
    resubscribe() {
      unsubscribe();
      unsubscribe = subscribe();
    },
  };
  for (const next of steps) await (play[next.do] as (step: Step) => unknown)(next);

  Object.assign(service.history, { delayMs: 0, failure: undefined });
  await scheduler.advance(60_000);
  service.append();
  await scheduler.advance(120_000);
  const whole = client.loadOlderUntil('s1', 1);
  await scheduler.advance(60_000);
  await whole;

  expect(seqs).toEqual(service.log.map(({ seq }) => seq));
}
