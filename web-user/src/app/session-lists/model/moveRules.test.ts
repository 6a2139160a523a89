import type { Project } from '@qd/contracts/project.ts';
import type { Session } from '@qd/contracts/session.ts';
import { formatMessage } from '@qd/core/text.ts';
import { fakeSession } from '@qd/core/testing/fixtures.ts';
import { describe, expect, it } from 'vitest';
import type { Translate } from '#kit/text/useT.ts';
import {
  moveCheck,
  moveEntryState,
  sessionFamily,
  sessionMoveBlock,
  type MoveContext,
} from './moveRules.ts';

const t: Translate = (pair, values) => formatMessage(pair, 'en', values);
const projects: Project[] = [
  { project_id: 'p1' },
  { project_id: 'p2' },
  { project_id: 'here', run_location: 'local', local_device_id: 'dev1' },
  { project_id: 'attached', run_location: 'cloud', cloud_attach: 'attached' },
  { project_id: 'elsewhere', run_location: 'local', local_device_id: 'dev2' },
  { project_id: 'new', state: 'creating' },
];
const context = (sessions: Session[], groups = {}): MoveContext => ({
  sessions,
  projects,
  groups,
  here: { canLocal: true, deviceId: 'dev1' },
});
const alone = { project_id: undefined, standalone: true };
const child = { session_id: 'child', spawned: true, parent_session_id: 's1' };

describe('moving a chat', () => {
  it.each<[string, Partial<Session>, string | null, string, object?]>([
    ['to another project', {}, 'p2', ''],
    ['to Recents', {}, null, ''],
    ['to its own project', {}, 'p1', 'here'],
    ['back to its own project', {}, 'p1', '', { s1: 'none' }],
    ['to where the user filed it', {}, 'p2', 'here', { s1: 'p2' }],
    ['outside any project to Recents', alone, null, 'here'],
    ['outside any project to a local one', alone, 'here', ''],
    ['of a cloud project to a local one', {}, 'here', 'crossPart'],
    ['of a project that isn’t listed to a local one', { project_id: 'x' }, 'here', 'crossPart'],
    ['of a local project to one linked to the cloud', { project_id: 'here' }, 'attached', ''],
    ['of another computer’s project', { project_id: 'elsewhere' }, null, 'readonly'],
    ['to another computer’s project', {}, 'elsewhere', 'readonly'],
    ['to a project that is gone', {}, 'x', 'noProject'],
    ['to one that is being set up', {}, 'new', 'notReady'],
    ['outside any project that runs', { ...alone, state: 'waiting' }, 'p1', 'busy'],
  ])('%s', (_what, fields, target, block, groups) => {
    const session = fakeSession(fields);
    expect(sessionMoveBlock(session, target, context([session], groups))).toBe(block);
  });

  it('takes along what its agent started, which can’t go alone while the first is listed', () => {
    const parent = fakeSession();
    const started = fakeSession(child);
    expect(sessionMoveBlock(started, 'p2', context([parent, started]))).toBe('immovable');
    const archived = fakeSession({ state: 'archived' });
    expect(sessionMoveBlock(started, 'p2', context([archived, started]))).toBe('');
    expect(sessionMoveBlock(started, 'p2', context([started]))).toBe('');

    const runs = fakeSession({ ...child, ...alone, state: 'running' });
    const first = fakeSession(alone);
    expect(sessionMoveBlock(first, 'p1', context([first, runs]))).toBe('busy');
  });

  it('tells in words why it can’t, and nothing where there is nothing to do', () => {
    const session = fakeSession({ project_id: 'here' });
    const check = (target: string) => moveCheck(session, target, context([session]), t);
    expect(check('here')).toBe('here');
    expect(check('p1')).toBe('Chats from local projects can only move to local projects');

    const entry = (fields: Partial<Session>) =>
      moveEntryState(fakeSession(fields), context([fakeSession(fields), fakeSession()]), t);
    expect(entry(child)).toBeNull();
    expect(entry({ ...alone, session_id: 's2', state: 'running' })).toMatch(/^Stop or finish/);
    expect(entry({ project_id: 'elsewhere' })).toMatch(/another computer$/);
    expect(entry({ state: 'running' })).toBe('');
  });
});

it('finds a family level by level, each member once, in a circle too', () => {
  const member = (id: string, parent: string, fields: Partial<Session> = {}) =>
    fakeSession({ session_id: id, spawned: true, parent_session_id: parent, ...fields });
  const sessions = [
    member('grandchild', 'first'),
    member('first', 'root'),
    member('root', 'grandchild'),
    member('second', 'root'),
    member('archived', 'root', { state: 'archived' }),
    member('fork', 'root', { spawned: false }),
  ];
  const family = sessionFamily(sessions, 'root').map(({ session_id }) => session_id);
  expect(family).toEqual(['root', 'first', 'second', 'grandchild']);
});
