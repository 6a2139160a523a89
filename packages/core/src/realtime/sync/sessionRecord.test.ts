import type { Session } from '@qd/contracts/session.ts';
import { describe, expect, it } from 'vitest';
import { createSessionsStore } from '../../stores/sessions.ts';
import { fakeSession } from '../../testing/fixtures.ts';
import { isStaleSessionRecord, upsertSessionState } from './sessionRecord.ts';

describe('isStaleSessionRecord', () => {
  const early = '2026-01-01T00:00:00Z';
  const late = '2026-01-02T00:00:00Z';
  it.each<{ held: Partial<Session>; incoming: Partial<Session>; isStale: boolean; why: string }>([
    { held: { revision: 3 }, incoming: { revision: 3 }, isStale: true, why: 'the same revision' },
    {
      held: { revision: 3, updated_at: early },
      incoming: { revision: 2, updated_at: late },
      isStale: true,
      why: 'an older revision, whatever its time',
    },
    {
      held: { control_epoch: 4, last_seq: 12 },
      incoming: { control_epoch: 5, last_seq: 10 },
      isStale: false,
      why: 'a newer epoch, though its log is shorter',
    },
    { held: { last_seq: 12 }, incoming: { last_seq: 10 }, isStale: true, why: 'a shorter log' },
    { held: { updated_at: late }, incoming: { updated_at: early }, isStale: true, why: 'older' },
    { held: { updated_at: late }, incoming: { updated_at: '?' }, isStale: false, why: 'no time' },
  ])('$isStale for $why', ({ held, incoming, isStale }) => {
    const bare = { session_id: 's1', state: 'idle' } as const;
    expect(isStaleSessionRecord({ ...bare, ...held }, { ...bare, ...incoming })).toBe(isStale);
  });
});

describe('upsertSessionState', () => {
  const held = fakeSession({ title: 'Held', harness: 'codex', revision: 1 });
  const whole = { session_id: 's1', state: 'idle', project_id: 'p2', revision: 2 };
  it.each<{ what: string; before?: Session; payload: unknown; after?: object }>([
    {
      what: 'a bare state',
      before: held,
      payload: { session_id: 's1', state: 'idle' },
      after: { ...held, state: 'running' },
    },
    { what: 'a bare state of an unknown session', payload: { session_id: 's1', state: 'idle' } },
    { what: 'nothing', before: held, payload: undefined, after: { ...held, state: 'running' } },
    { what: 'a whole record', before: held, payload: whole, after: { ...whole, state: 'running' } },
    {
      what: 'a whole record of an unknown session',
      payload: whole,
      after: { ...whole, state: 'running' },
    },
    {
      what: 'a few changed fields',
      before: held,
      payload: { session_id: 's1', title: 'New', revision: 2 },
      after: { ...held, title: 'New', revision: 2, state: 'running' },
    },
    { what: 'a stale record', before: held, payload: { ...whole, revision: 1 }, after: held },
  ])('takes in $what', ({ before, payload, after }) => {
    const store = createSessionsStore();
    if (before) store.upsertSessions([before]);
    upsertSessionState(store, 's1', 'running', payload);
    expect(store.getState().byId.get('s1')).toEqual(after);

    const state = store.getState();
    upsertSessionState(store, 's1', 'running', payload);
    expect(store.getState()).toBe(state);
  });
});
