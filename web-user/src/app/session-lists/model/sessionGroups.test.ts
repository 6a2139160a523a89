import { fakeSession } from '@qd/core/testing/fixtures.ts';
import { describe, expect, it } from 'vitest';
import {
  applyGroupPatches,
  capGroupMap,
  diffGroupMap,
  MAX_GROUPS,
  normalizeGroupMap,
  regroupPatch,
} from './sessionGroups.ts';

describe('regroupPatch', () => {
  const family = [
    fakeSession({ session_id: 'parent', project_id: 'p1' }),
    fakeSession({ session_id: 'child', project_id: 'p2' }),
  ];

  it('files a whole family, and forgets those that are back at home', () => {
    const groups = { other: 'p3' };
    const away = regroupPatch(groups, family, null)!;
    expect(away).toEqual({ other: 'p3', parent: 'none', child: 'none' });
    expect(regroupPatch(away, family, 'p1')).toEqual({ other: 'p3', child: 'p1' });
  });

  it('files no chat outside projects in one: that has to move', () => {
    const alone = fakeSession({ project_id: '', standalone: true });
    expect(regroupPatch({}, [alone], 'p1')).toBeNull();
    expect(regroupPatch({ s1: 'p1' }, [alone], null)).toEqual({});
  });
});

it('takes from storage only what groups can be', () => {
  const long = 'x'.repeat(65);
  const stored = { a: 'p1', b: 1, c: '', '': 'p1', [long]: 'p1', d: long };
  expect(normalizeGroupMap(stored)).toEqual({ a: 'p1' });
  expect(normalizeGroupMap(['p1'])).toEqual({});
});

it('patches one map into the other, whatever the keys are called', () => {
  const before = { a: 'p1', b: 'p1', c: 'none' };
  const after = { b: 'p2', c: 'none', constructor: 'p3' };
  expect(applyGroupPatches(before, [diffGroupMap(before, after)])).toEqual(after);
  expect(diffGroupMap(after, after)).toEqual({});
});

it('drops chats that this page doesn’t know when there are too many', () => {
  const many = Object.fromEntries(Array.from({ length: MAX_GROUPS + 1 }, (_, i) => [`s${i}`, 'p']));
  const ids = Object.keys(capGroupMap(many, (id) => id === `s${MAX_GROUPS}`));
  expect([ids.length, ids[0], ids.at(-1)]).toEqual([
    MAX_GROUPS,
    `s${MAX_GROUPS}`,
    `s${MAX_GROUPS - 2}`,
  ]);
});
