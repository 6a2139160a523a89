/*
 * Checks the pure functions behind the commit views: the author's label, the grouping by day and
 * the cut in the list of files.
 */
import type { ProjectCommit } from '@qd/contracts/commit.ts';
import { expect, it, vi } from 'vitest';
import { commitAuthorLabel, commitsByDay, splitCommitFiles } from './commitModel.ts';

// The short names have no entry for opencode, and the last agent has no harness at all; both end
// up as "Agent".
it.each([
  [{ author_name: 'li' }, 'li'],
  [{ author_name: 'li', agent: { harness: 'codex' } }, 'li, Codex'],
  [{ author_name: 'li', agent: { harness: 'opencode' } }, 'li, Agent'],
  [{ agent: {} }, 'Somebody, Agent'],
])('names the author of %o “%s”', (commit, label) => {
  expect(commitAuthorLabel(commit, 'Somebody')).toBe(label);
});

it('groups commits by the user’s days, and shows what two pages hold once', () => {
  // Times without a zone are read as local time, so the zone must be set before the first date is
  // made.
  vi.stubEnv('TZ', 'Europe/Berlin');
  const commit = (sha: string, time: string): ProjectCommit => ({
    ...{ sha, title: sha },
    authored_at: new Date(time).toISOString(),
  });
  const days = commitsByDay(
    [
      commit('a', '2026-10-26T00:01'),
      // The day before has 25 hours.
      commit('b', '2026-10-25T23:59'),
      commit('c', '2026-10-25T00:01'),
      commit('b', '2026-10-25T23:59'),
      commit('d', '2026-10-19T12:00'),
    ],
    Date.parse('2026-10-26T09:00'),
  );
  expect(days.map(({ label, commits }) => [label.en, commits.map(({ sha }) => sha)])).toEqual([
    ['Today', ['a']],
    ['Yesterday', ['b', 'c']],
    ['October 19', ['d']],
  ]);
  expect(days[2]?.label.zh).toBe('10月19日');
});

it('lists twelve files of a commit and counts the others, those that the service left out too', () => {
  const files = Array.from({ length: 15 }, (_, index) => ({ path: `${index}`, status: 'added' }));
  const { shown, more } = splitCommitFiles({ files, more_files: 40 });
  // 15 files less the 12 shown leave 3, and the 40 that the service left out make 43.
  expect([shown.length, more]).toEqual([12, 43]);
});
