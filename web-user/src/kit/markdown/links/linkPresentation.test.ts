/*
 * Pins down what a chip says for addresses on the known sites, and when a link becomes a chip, a
 * shortened address or neither. The GitHub rows run in English with `ann/boat` as the project's
 * repository, so they also show how much of a repository's name is added. The rows for the other
 * sites pass no options and so get Chinese labels.
 */
import { describe, expect, it } from 'vitest';
import { linkPresentation, linkRefOf } from './linkPresentation.ts';

const GITHUB = 'https://github.com';

describe('linkRefOf', () => {
  it.each([
    ['', 'site', 'GitHub'],
    ['/pricing', 'page', 'GitHub'],
    ['/ann', 'user', '@ann'],
    ['/ann/boat', 'repo', 'ann/boat'],
    ['/ann/boat/wiki', 'repo', 'ann/boat'],
    ['/ann/boat/pull/12/files', 'pr', 'PR #12'],
    ['/ann/sail/pull/12', 'pr', 'sail PR #12'],
    ['/bob/boat/pull/12', 'pr', 'bob/boat PR #12'],
    ['/ANN/Boat/issues/3', 'issue', 'Issue #3'],
    ['/ann/boat/issues', 'issues', 'Issues'],
    ['/bob/boat/pulls', 'pulls', 'bob/boat Pull requests'],
    ['/ann/boat/discussions/7', 'discussion', 'Discussion #7'],
    ['/ann/boat/commit/0123456789abcdef', 'commit', 'commit 0123456'],
    ['/ann/boat/commit/main', 'repo', 'ann/boat'],
    ['/ann/boat/releases/tag/v1.2', 'release', 'Release v1.2'],
    ['/bob/boat/releases/latest', 'release', 'bob/boat Releases'],
    ['/ann/boat/actions/runs/99', 'run', 'CI run'],
    ['/ann/boat/compare/v1...v2', 'compare', 'v1...v2'],
    ['/ann/boat/tree/main', 'branch', 'main'],
    ['/ann/boat/tree/main/src/net', 'dir', 'net/'],
    ['/ann/boat/blob/main/src/a%20b.ts#L3-L9', 'file', 'a b.ts:3–9'],
  ])('reads %s as %s "%s"', (path, kind, label) => {
    // Pull request 12 appears in three repositories: the project's own gives `PR #12`, another of
    // the same owner `sail PR #12`, and a stranger's `bob/boat PR #12`.
    expect(linkRefOf(GITHUB + path, { lang: 'en', repo: 'ann/boat' })).toMatchObject({
      kind,
      label,
    });
  });

  // Prefixes such as `old.`, `mobile.` and `m.` are cut off before the site is looked up. `gist.`
  // isn't one of them, since it has an entry of its own.
  it.each([
    ['https://gist.github.com/ann/1', 'Gist · @ann', 'Gist'],
    [
      'https://old.reddit.com/r/boats/comments/1/my_first-boat/',
      'r/boats',
      'r/boats · My first boat',
    ],
    ['https://reddit.com/r/boats/comments/1', 'r/boats', 'r/boats 帖子'],
    ['https://www.reddit.com/user/ann', 'u/ann', 'u/ann'],
    ['https://redd.it/1', 'Reddit 帖子', 'Reddit'],
    ['https://mobile.twitter.com/ann/status/1', '@ann 的帖子', '@ann 的帖子'],
    ['https://x.com/Explore', 'X', 'X'],
    ['https://m.youtube.com/@ann/videos', '@ann', '@ann'],
    ['https://youtu.be/1', 'YouTube 视频', 'YouTube'],
  ])('labels %s "%s", in full "%s"', (address, label, full) => {
    expect(linkRefOf(address)).toMatchObject({ label, full });
  });

  // The whole host must match, so a known name in the path or at the start of a longer host
  // doesn't count. The last address is turned away for its scheme, before any lookup.
  it.each(['https://example.com/github.com', 'https://github.com.example.com', 'constructor://x'])(
    'knows nothing of %s',
    (address) => {
      expect(linkRefOf(address)).toBeNull();
    },
  );
});

describe('linkPresentation', () => {
  it('keeps the author’s words where the label says less', () => {
    const file = `${GITHUB}/ann/boat/blob/main/a.ts`;
    // The chip would say only `a.ts`, so the words stay with it.
    expect(linkPresentation(file, 'the hull')).toMatchObject({ type: 'chip', keepText: true });
    // A text that repeats the address counts as bare and has nothing worth keeping.
    expect(linkPresentation(file, file)).toMatchObject({ type: 'chip', keepText: false });
    // The label of a pull request isn't `soft`, so it replaces even words the author chose.
    expect(linkPresentation(`${GITHUB}/ann/boat/pull/1`, 'my change')).toMatchObject({
      keepText: false,
      tipSub: 'github.com/ann/boat/pull/1',
    });
  });

  it('shortens a bare address and leaves a link with a text alone', () => {
    const address = 'https://www.example.com/guide/%E5%AE%89%E8%A3%85/a-rather-long-page-name/';
    expect(linkPresentation(address, address)).toEqual({
      type: 'web',
      label: 'example.com/guide/安装…er-long-page-name',
      tip: address.slice('https://'.length),
    });
    // A text of its own means the link isn't bare, and as the site isn't a known one either, it
    // stays ordinary.
    expect(linkPresentation(address, 'Guide')).toBeNull();
  });
});
