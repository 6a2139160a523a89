import type { Project } from '@qd/contracts/project.ts';
import { fakeSession } from '@qd/core/testing/fixtures.ts';
import { describe, expect, it } from 'vitest';
import { buildSidebarModel, reorderProjects } from './sidebarModel.ts';

const chat = (session_id: string, fields = {}) => fakeSession({ session_id, ...fields });
const ids = (sessions: readonly { session_id: string }[]) =>
  sessions.map(({ session_id }) => session_id).join(' ');

describe('buildSidebarModel', () => {
  it('puts each chat where the user filed it, else below its project, else under Recents', () => {
    const at = (day: number) => ({ last_activity_at: `2026-01-0${day}T00:00:00Z` });
    const projects: Project[] = [
      { project_id: 'p1' },
      { project_id: 'p2', run_location: 'cloud', local_origin: 'folder' },
      { project_id: 'gone', state: 'deleted' },
    ];
    const model = buildSidebarModel({
      projects,
      projectOrder: [],
      groups: { filed: 'p2', taken: 'none', lost: 'unknown', pinned: 'p2' },
      sessions: [
        chat('old', at(1)),
        chat('new', at(5)),
        chat('filed', at(4)),
        chat('taken', at(3)),
        chat('lost', at(2)),
        chat('of-deleted', { project_id: 'gone', ...at(6) }),
        chat('alone', { project_id: '', standalone: true, ...at(7) }),
        chat('pinned', { pinned: true }),
        chat('archived', { state: 'archived' }),
        chat('assistant', { surface: 'assistant' }),
        chat('repair', { kind: 'system_repair' }),
      ],
    });

    const parts = model.parts.map(({ part, projects }) => [
      part,
      ...projects.map(({ project, sessions }) => `${project.project_id}: ${ids(sessions)}`),
    ]);
    expect(parts).toEqual([
      ['cloud', 'p1: new old'],
      ['local', 'p2: filed'],
    ]);
    expect(ids(model.pinned)).toBe('pinned');
    expect(ids(model.recent)).toBe('alone of-deleted taken lost');
    expect(ids(model.all)).toBe('alone of-deleted new filed taken lost old');
  });

  it('puts pinned projects first, then new ones, then the others as they were dragged', () => {
    const projects: Project[] = [
      { project_id: 'dragged-last', updated_at: '2026-09' },
      { project_id: 'older', created_at: '2026-01' },
      { project_id: 'newer', updated_at: '2026-02', created_at: '2025' },
      { project_id: 'dragged-first' },
      { project_id: 'pinned', pinned: true },
    ];
    const projectOrder = ['dragged-first', 'pinned', 'dragged-last'];
    const { parts } = buildSidebarModel({ projects, projectOrder, sessions: [], groups: {} });
    expect(parts[0]!.projects.map(({ project }) => project.project_id)).toEqual([
      ...['pinned', 'newer', 'older'],
      ...['dragged-first', 'dragged-last'],
    ]);
  });
});

describe('reorderProjects', () => {
  const part = ['a', 'b', 'c'];

  it.each([
    { saved: ['a', 'x', 'b', 'y', 'c'], moved: 'c', before: 'a', order: 'c x a y b' },
    { saved: ['a', 'x', 'b', 'c'], moved: 'a', before: null, order: 'b x c a' },
    // All of the part get a place, the new ones before the others.
    { saved: ['x', 'c'], moved: 'b', before: 'a', order: 'b a x c' },
  ])('moves $moved before $before and leaves the other part alone', (example) => {
    const { saved, moved, before, order } = example;
    expect(reorderProjects(saved, part, moved, before)).toEqual(order.split(' '));
  });

  it.each([
    ['a', 'b'],
    ['c', null],
    ['a', 'a'],
    ['x', 'a'],
    ['a', 'x'],
  ])('changes nothing for %s before %s', (moved, before) => {
    expect(reorderProjects(part, part, moved, before)).toBeNull();
  });
});
