/*
 * Tests how a group's sessions become rows: who is a root, which children show below it, and when
 * the selector may hand out its earlier result. One small family of chats serves all tests, and
 * `draw` turns rows into short lines of text to compare.
 */
import type { Session } from '@qd/contracts/session.ts';
import { fakeSession } from '@qd/core/testing/fixtures.ts';
import { describe, expect, it } from 'vitest';
import { createRootsSelector, listRoots, type Unfolded } from './rowTree.ts';

/**
 * A chat with a parent counts as spawned. `fields` come last and can override all of this.
 */
const chat = (session_id: string, parent?: string, fields: Partial<Session> = {}) =>
  fakeSession({ session_id, spawned: Boolean(parent), parent_session_id: parent, ...fields });

/**
 * Three levels lie below `root`, one more than is drawn. `lost` names a parent that isn't here, so
 * it has to appear as a root itself.
 */
const family = [
  chat('root'),
  chat('busy', 'root', { state: 'running' }),
  chat('done', 'root'),
  // Finished itself, but the one below it isn't.
  chat('carer', 'root'),
  chat('failed', 'carer', { last_turn_outcome: 'failed' }),
  chat('too deep', 'failed'),
  chat('lost', 'not in this group'),
];
/**
 * Both hold ids of parents: `kids` those whose children are shown, `done` those whose finished
 * children are shown too.
 */
const unfolded = (kids: string[] = [], done: string[] = []): Unfolded => ({
  kids: new Set(kids),
  done: new Set(done),
});

/** A row for each line: indented by its depth, with the number behind it. */
function draw(state: Unfolded): string[] {
  return listRoots(family, state)
    .flatMap(({ rows }) => rows)
    .map((row) => {
      const indent = '> '.repeat(row.depth);
      if (row.kind === 'chat') return `${indent}${row.id} ${row.childCount}`;
      return `${indent}${row.isEnd ? 'hide' : 'completed'} ${row.count}`;
    });
}

describe('listRoots', () => {
  // `root 3` counts the direct children `busy`, `carer` and `done`. Opened, it shows `busy`, which
  // runs, and `carer`, which has a failed chat below it, while `done` goes into `completed 1`. In
  // the last case `failed` is open as well, yet `too deep` gets no row and `failed` counts 0.
  it.each([
    { state: unfolded(), rows: ['root 3', 'lost 0'], what: 'only chats that no other one started' },
    {
      state: unfolded(['root']),
      rows: ['root 3', '> busy 0', '> carer 1', '> completed 1', 'lost 0'],
      what: 'what still matters below an open one, and a line for the rest',
    },
    {
      state: unfolded(['root', 'carer', 'failed'], ['root']),
      rows: [
        ...['root 3', '> busy 0', '> carer 1', '> > failed 0'],
        ...['> completed 1', '> done 0', '> hide 1', 'lost 0'],
      ],
      what: 'the finished ones between two lines, and nothing further down than two levels',
    },
  ])('shows $what', ({ state, rows }) => expect(draw(state)).toEqual(rows));

  it('knows all chats that go back to a root, shown or not', () => {
    const [root] = listRoots(family, unfolded());
    // `too deep` belongs to the family although it never gets a row.
    expect(root!.family).toEqual(['root', 'busy', 'done', 'carer', 'failed', 'too deep']);
  });
});

it('gives the same rows until a chat of the group changes them', () => {
  // `busy` is left out of the ids on purpose, and `unknown` has no session at all, which must not
  // break the selector.
  const select = createRootsSelector(['root', 'done', 'unknown'], unfolded(['root']));
  const read = (...sessions: Session[]) => {
    // Later entries replace earlier ones with the same id, so a session passed to `read` takes the
    // place of the one in `family`.
    const byId = new Map([...family, ...sessions].map((each) => [each.session_id, each]));
    return select({ byId });
  };
  const rows = read();
  // `toBe` asks for the very same object, not an equal one. `busy` stops running here, but isn't
  // among the ids. The new title below doesn't count either, as rows don't carry it.
  expect(read(chat('busy', 'root'))).toBe(rows);
  expect(read(chat('done', 'root', { title: 'Another' }))).toBe(rows);
  // Now `done` is running and no longer belongs among the completed ones, so the rows must be new.
  expect(read(chat('done', 'root', { state: 'running' }))).not.toBe(rows);
});
