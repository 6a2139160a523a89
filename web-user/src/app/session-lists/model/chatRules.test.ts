import { fakeSession } from '@qd/core/testing/fixtures.ts';
import { describe, expect, it } from 'vitest';
import { normalizeCollapsed, searchSessions } from './chatRules.ts';
import { rollupStatus, searchStatusText, sessionStatusKind } from './statusMarks.ts';

describe('searchSessions', () => {
  const names = new Map([['p1', 'Tea shop']]);
  const search = (query: string, sessions = chats) =>
    searchSessions(sessions, names, query, 'New chat').map(({ session_id }) => session_id);
  const chats = [
    fakeSession({ session_id: 'orders', title: 'Orders', project_id: 'p1' }),
    fakeSession({ session_id: 'untitled', title: '', project_id: 'p2' }),
    fakeSession({ session_id: 'shop', title: 'Another SHOP', project_id: 'p2', pinned: true }),
    fakeSession({ session_id: 'archived', title: 'Shop', state: 'archived' }),
  ];

  it.each([
    [' shop ', ['shop', 'orders']],
    ['new ch', ['untitled']],
    ['', ['shop', 'untitled', 'orders']],
    ['nothing', []],
  ])('finds for "%s" by title and project: %j', (query, found) => {
    expect(search(query)).toEqual(found);
  });

  it('shows the ten first', () => {
    const many = Array.from({ length: 30 }, (_, i) => fakeSession({ session_id: `s${i}` }));
    expect(search('', many)).toHaveLength(10);
  });
});

it('marks what waits before what runs, and what is new only when it rests', () => {
  const kind = (fields: object) => sessionStatusKind(fakeSession(fields), true);
  expect(kind({ state: 'running' })).toBe('run');
  expect(kind({ background_subagents: 1 })).toBe('run');
  expect(kind({ state: 'archived' })).toBe('');
  expect(kind({})).toBe('new');
  expect(kind({ last_turn_outcome: 'failed' })).toBe('bad');
  expect(kind({ last_turn_outcome: 'failed', state: 'running' })).toBe('run');
  expect(rollupStatus(['', 'new', 'held', 'wait'])).toBe('wait');
  expect(rollupStatus(['new', 'held', 'run'])).toBe('run');
  expect(rollupStatus(['new', 'bad', 'run'])).toBe('bad');
});

it.each([
  [{}, 'Done'],
  [{ last_turn_outcome: 'failed' }, 'Failed'],
  [{ last_turn_outcome: 'stopped' }, 'Stopped'],
  [{ last_turn_outcome: 'failed', state: 'running' }, 'Running'],
  [{ last_turn_outcome: 'failed', state: 'waiting' }, 'Waiting for your approval'],
] as const)('says how a chat stands among search results: %j', (fields, text) => {
  expect(searchStatusText(fakeSession(fields)).en).toBe(text);
});

it('keeps the 200 groups that were folded last', () => {
  const keys = Array.from({ length: 201 }, (_, index) => `g:${index}`);
  expect(normalizeCollapsed([...keys, 1, '', 'x'.repeat(201)])).toEqual(keys.slice(1));
  expect(normalizeCollapsed({})).toEqual([]);
});
