import type { Session } from '@qd/contracts/session.ts';
import { describe, expect, it } from 'vitest';
import { greetingContext } from './greetingContext.ts';
import { createGreetingMemory, greetingScope, type GreetingContext } from './greetingMemory.ts';
import { classifyGreeting, pickGreeting, type GreetingOccasion } from './greetingRules.ts';

const HOUR = 3_600_000;
const at = (hour: number) => new Date(2026, 2, 10, hour, 30).getTime();
const SCOPE = greetingScope('u1', 'w1');

describe('classifyGreeting', () => {
  const now = at(9);
  const waiting = { status: 'wait', seen: true } as const;
  const result = { status: 'done', seen: false, completedAt: now - HOUR } as const;
  const known = { lastActive: now - 2 * HOUR, hasHistory: true };
  const inProject = { ...known, projectId: 'p1' };

  it.each<[string, Partial<GreetingOccasion>, string | undefined, string[]]>([
    ['someone new', {}, 'first', ['general', 'morning']],
    ['a lost memory', { hasHistory: true }, undefined, ['general', 'morning']],
    ['a short break', known, undefined, ['general', 'morning', 'return']],
    ['no break', { ...known, lastActive: now - 1 }, undefined, ['general', 'morning']],
    ['late at night', { ...known, now: at(23), lastActive: at(23) }, undefined, ['general']],
    ['8 days away', { ...known, lastActive: now - 192 * HOUR }, 'away', ['general', 'morning']],
    [
      'a task that waits, after 8 days',
      { ...inProject, lastActive: now - 192 * HOUR, tasks: [result, waiting] },
      'pending',
      ['general', 'morning'],
    ],
    ['a new result', { ...inProject, tasks: [result] }, 'ready', ['general', 'morning', 'return']],
    [
      'a result that was seen',
      { ...inProject, tasks: [{ ...result, seen: true }] },
      'resume',
      ['general', 'morning', 'return'],
    ],
    ['a project', inProject, 'project', ['general', 'morning', 'return']],
  ])('%s', (_why, given, primary, secondary) => {
    const occasion = { now, lastActive: null, hasHistory: false, projectId: null, tasks: [] };
    expect(classifyGreeting({ ...occasion, ...given })).toEqual({ primary, secondary });
  });
});

it('speaks of the occasion most of the time, and repeats itself only when it must', () => {
  const categories = { primary: 'ready', secondary: ['general'] } as const;
  const pick = (first: number, recent: Parameters<typeof pickGreeting>[1] = []) =>
    pickGreeting(categories, recent, () => first);
  expect([pick(0), pick(0.69), pick(0.7)]).toEqual(['ready.01', 'ready.02', 'general.05']);
  expect(pick(0, ['ready.01', 'ready.02'])).toBe('general.01');

  const all = { primary: 'ready', secondary: [] } as const;
  expect(pickGreeting(all, ['ready.02', 'ready.01'], () => 0)).toBe('ready.02');
});

describe('greeting memory', () => {
  const context: GreetingContext = {
    scope: SCOPE,
    projectId: null,
    isWriting: () => false,
    hasHistory: true,
    tasks: [],
  };
  function openMemory() {
    const stored = new Map<string, string>();
    const clock = { now: at(9) };
    const memory = createGreetingMemory({
      read: (key) => stored.get(key),
      write: (key, value) => stored.set(key, value),
      now: () => clock.now,
      random: () => 0.5,
    });
    const record = () => JSON.parse([...stored.values()][0]!) as unknown;
    return { memory, clock, stored, record };
  }

  it('keeps the greeting while the user stays, and never repeats the last five', () => {
    const { memory, record } = openMemory();
    const first = memory.select(context);
    expect(memory.select({ ...context, hasHistory: false })).toBe(first);

    const ids = [first.id];
    for (let visit = 0; visit < 5; visit++) {
      memory.reset();
      ids.push(memory.select(context).id);
    }
    expect(new Set(ids).size).toBe(6);
    expect(record()).toEqual({ version: 1, recent: ids.slice(1), lastActive: null });
  });

  it('changes nothing under the eyes of a user who writes', () => {
    const { memory, record } = openMemory();
    const first = memory.select(context);
    const before = record();
    const writing = { ...context, isWriting: () => true };
    expect(memory.select(writing, { force: true })).toBe(first);
    expect(memory.select({ ...writing, projectId: 'p1' }).id).toBe('general.01');
    expect(record()).toEqual(before);
    expect(memory.select({ ...context, projectId: 'p1' })).not.toBe(first);
  });

  it('notes at most every 30 seconds that the user is there', () => {
    const { memory, clock, record } = openMemory();
    const start = clock.now;
    memory.touch(SCOPE);
    clock.now += 29_999;
    memory.touch(SCOPE);
    expect(record()).toMatchObject({ lastActive: start });
    clock.now += 1;
    memory.touch(SCOPE);
    expect(record()).toMatchObject({ lastActive: start + 30_000 });
  });

  it('reads what was stored as far as it makes sense', () => {
    const { memory, stored, record, clock } = openMemory();
    const key = `brenwick:greetings:v1:${encodeURIComponent(SCOPE)}`;
    const recent = ['general.01', 'general.99', 7];
    stored.set(key, JSON.stringify({ version: 1, recent, lastActive: clock.now + HOUR }));
    const { id } = memory.select(context);
    expect(record()).toEqual({ version: 1, recent: ['general.01', id], lastActive: null });
  });
});

it('knows of the chosen project’s chats what the greeting may speak of', () => {
  const chat = (session_id: string, fields: Partial<Session>) =>
    ({ session_id, project_id: 'p1', ...fields }) as Session;
  const last_turn_at = '2026-03-10T08:00:00Z';
  const sessions = {
    '': [],
    p1: [
      chat('asks', { state: 'waiting' }),
      chat('new', { state: 'idle', last_turn_at }),
      chat('failed', { state: 'idle', last_turn_at, last_turn_outcome: 'failed' }),
      chat('old', { state: 'archived' }),
    ],
  };
  const facts = { scope: SCOPE, isWriting: () => false, sessions, unread: { new: 1 } as const };
  const completedAt = Date.parse(last_turn_at);
  expect(greetingContext({ ...facts, projectId: 'p1' })).toMatchObject({
    hasHistory: true,
    tasks: [
      { status: 'wait', seen: true },
      { status: 'done', seen: false, completedAt },
      { status: 'stop', seen: true, completedAt },
    ],
  });
  expect(greetingContext({ ...facts, projectId: null }).tasks).toEqual([]);
  const empty = greetingContext({ ...facts, projectId: null, sessions: { '': [] } });
  expect(empty.hasHistory).toBe(false);
});
