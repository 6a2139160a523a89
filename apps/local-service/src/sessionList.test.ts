import type { Session } from '@qd/contracts/session.ts';
import { describe, expect, it } from 'vitest';
import { listSessions, type SessionFilter } from './sessionList.ts';

const SESSIONS = [
  session('a', 1, { project_id: 'p', title: 'Fix the login' }),
  session('b', 2, { project_id: 'p', pinned: true }),
  session('c', 3, { project_id: 'p' }),
  session('d', 4, { standalone: true }),
  session('e', 5, { project_id: 'q', state: 'archived' }),
  session('f', 6, { project_id: 'q', state: 'deleted' }),
];

describe('listSessions', () => {
  it.each<[why: string, SessionFilter, ids: string]>([
    ['shows the newest first, without archived and deleted ones', {}, 'dcba'],
    ['keeps to a project', { project_id: 'p' }, 'cba'],
    ['takes the newest few of every project', { per_project_limit: 1 }, 'dc'],
    ['finds pinned ones', { pinned: true }, 'b'],
    ['finds chats outside any project', { standalone: true }, 'd'],
    ['finds a part of the title in any letter case', { q: 'LOGIN' }, 'a'],
    ['shows archived ones when asked', { include_archived: true }, 'edcba'],
    ['shows archived ones when only they are asked for', { state: 'archived' }, 'e'],
    [
      'tells of deleted ones in what has changed',
      { updated_after: time(4), include_archived: true },
      'fe',
    ],
  ])('%s', (_why, filter, ids) => {
    expect(idsOf(listSessions(SESSIONS, filter).sessions)).toBe(ids);
  });

  it('pages through all of them, though one moves to the top meanwhile', () => {
    const first = listSessions(SESSIONS, { limit: 2 });
    const moved = SESSIONS.map((item) =>
      item.session_id === 'd' ? { ...item, updated_at: time(9) } : item,
    );
    const second = listSessions(moved, { limit: 2, cursor: first.page.next_cursor });

    expect([idsOf(first.sessions), idsOf(second.sessions)]).toEqual(['dc', 'ba']);
    expect(second.page).toEqual({});
  });

  it('refuses a cursor that it did not give', () => {
    expect(() => listSessions(SESSIONS, { cursor: 'x' })).toThrow('INVALID_ARGUMENT');
  });
});

function session(session_id: string, day: number, fields: Partial<Session>): Session {
  return { session_id, state: 'idle', updated_at: time(day), ...fields };
}

function time(day: number): string {
  return `2026-01-0${day}T00:00:00.000Z`;
}

function idsOf(sessions: readonly Session[]): string {
  return sessions.map(({ session_id }) => session_id).join('');
}
