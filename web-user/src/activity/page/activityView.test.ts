import type { Session } from '@qd/contracts/session.ts';
import { fakeSession } from '@qd/core/testing/fixtures.ts';
import { describe, expect, it } from 'vitest';
import { queryOf, readFilters } from './activityFilters.ts';
import { countByProject, groupByDay } from './activityView.ts';

const nowMs = new Date(2026, 2, 11, 12).getTime();
const at = (...date: [number, number, number]) => new Date(...date, 9).toISOString();

describe('the filters of an address', () => {
  const projects = [{ project_id: 'p1' }];
  it.each([
    { address: '', known: projects, chosen: '7d all all' },
    { address: 'time=24h&state=done&project=p1', known: projects, chosen: '24h done p1' },
    { address: 'time=1h&state=constructor&project=gone', known: projects, chosen: '7d all all' },
    { address: 'project=p2', known: undefined, chosen: '7d all p2' },
  ])('“$address” means $chosen', ({ address, known, chosen }) => {
    const { time, state, project } = readFilters(new URLSearchParams(address), known);
    expect([time.value, state.value, project].join(' ')).toBe(chosen);
  });
});

it('asks for a hundred characters at most, each of them whole', () => {
  expect(queryOf(` ${'🍵'.repeat(150)} `)).toBe('🍵'.repeat(100));
});

it('tells the same day of two years apart, and puts chats without a time last', () => {
  const times = [at(2026, 2, 11), at(2026, 2, 2), at(2025, 2, 2), ''];
  const sessions = times.map((time) => fakeSession({ last_activity_at: time, created_at: '' }));
  const days = groupByDay(sessions, nowMs).map(({ label }) => label.en);
  expect(days).toEqual(['Today', 'Mar 2', 'Mar 2', 'Earlier']);
});

describe('the number of chats', () => {
  const chat = (title: string, fields: Partial<Session>) =>
    fakeSession({
      title,
      updated_at: at(2026, 2, 11),
      last_activity_at: at(2026, 2, 11),
      project_id: 'p1',
      ...fields,
    });
  const sessions = [
    chat('Tea shop', { state: 'running' }),
    chat('Trails', { state: 'idle', updated_at: at(2026, 1, 1) }),
    chat('Tea notes', { state: 'idle', updated_at: 'unknown', project_id: undefined }),
    chat('Tea of last year, brought back', { last_activity_at: at(2025, 2, 1) }),
    chat('Old tea', { state: 'archived' }),
    chat('Gone tea', { state: 'deleted' }),
  ];
  it.each([
    { why: 'without any filter', filter: {}, all: 4, ofProject: 3 },
    { why: 'of a week', filter: { hours: 168 }, all: 1, ofProject: 1 },
    { why: 'with a word in the title', filter: { query: 'TEA' }, all: 3, ofProject: 2 },
    { why: 'in the archive', filter: { states: ['archived' as const] }, all: 1, ofProject: 1 },
  ])('$why is $all, $ofProject in the project', ({ filter, all, ofProject }) => {
    const titleOf = ({ title = '' }: Session) => title;
    const options = { hours: Infinity, states: [], query: '', titleOf, nowMs, ...filter };
    const counts = countByProject(sessions, options);
    expect([counts.all, counts.byProject.p1]).toEqual([all, ofProject]);
  });

  it('isn’t told where the sidebar may lack some', () => {
    const many = (project_id: string, count: number, updated_at: string) =>
      Array.from({ length: count }, () => chat('Tea', { project_id, updated_at }));
    const lots = [...many('p1', 190, at(2026, 2, 11)), ...many('p2', 12, at(2026, 1, 1))];
    const options = { states: [], query: '', titleOf: () => '', nowMs };
    expect(countByProject(lots, { ...options, hours: Infinity })).toEqual({
      all: undefined,
      byProject: { p1: undefined, p2: 12 },
    });
    expect(countByProject(lots, { ...options, hours: 168 })).toEqual({
      all: 190,
      byProject: { p1: 190 },
    });
  });
});
