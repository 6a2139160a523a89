import { fakeEvent } from '@qd/core/testing/fixtures.ts';
import { expect, it } from 'vitest';
import { resolveDelivery } from './steering.ts';

const status = (name: string, reason?: string) => ['status', { status: name, reason }] as const;
const message = ['message', { role: 'user' }] as const;
const started = status('turn_started');
const steered = status('turn_stopped', 'steered');
const ended = status('turn_completed');

it.each([
  { log: [message, started], next: 'queue', why: 'nobody has steered' },
  { log: [started, message, steered, started], next: 'steer', why: 'the message came first' },
  { log: [started, steered, started, message], next: 'steer', why: 'the message came last' },
  { log: [started, steered, started, ended], next: 'queue', why: 'the steered turn is over' },
  {
    log: [started, steered, started, ended, message, started],
    next: 'queue',
    why: 'the next turn has begun by itself',
  },
  {
    log: [started, status('run_interrupted'), started],
    next: 'queue',
    why: 'the turn went on after an interruption',
  },
])('by default, a message will $next when $why', ({ log, next }) => {
  const persisted = log.map(([type, payload], index) => fakeEvent(index + 1, type, payload));
  const resolve = (steerSupported: boolean) =>
    resolveDelivery({ defaultDelivery: 'queue', steerSupported, persisted });
  expect(resolve(true)).toEqual({ wanted: next, actual: next });
  expect(resolve(false)).toEqual({ wanted: 'queue', actual: 'queue' });
});

it('waits when the user wants to steer an agent that can’t be steered', () => {
  expect(
    resolveDelivery({ defaultDelivery: 'steer', steerSupported: false, persisted: [] }),
  ).toEqual({ wanted: 'steer', actual: 'queue' });
});
