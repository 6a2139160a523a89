import { expect, it } from 'vitest';
import { extractPrLinks } from './prLinks.ts';

it('finds each pull request once, cut after its number', () => {
  const text = `Opened https://github.com/a-b/c.d/pull/12/files and (https://github.com/x/y/pull/3),
    see https://github.com/a-b/c.d/pull/12. Not http://github.com/x/y/pull/4 nor
    https://github.com/x/y/issues/5 nor https://github.com/pull/6.`;

  expect(extractPrLinks(text)).toEqual([
    'https://github.com/a-b/c.d/pull/12',
    'https://github.com/x/y/pull/3',
  ]);
  expect(extractPrLinks('nothing here')).toEqual([]);
});
