/*
 * Checks that `readPages` follows the cursors of a list and stops in time. `cursorsRead` plays a
 * service whose pages are given as a map from cursor to next cursor, and returns the cursors that
 * were asked for, in order.
 */
import { expect, it } from 'vitest';
import { readPages, type ReadPagesOptions } from './pages.ts';

/** Reads a list whose pages name the next one, and tells which were asked for. */
async function cursorsRead(next: Record<string, string>, options?: ReadPagesOptions) {
  const asked: (string | undefined)[] = [];
  const load = async (cursor: string | undefined) => {
    asked.push(cursor);
    // Turns an endless loop into a failure at the tenth request, so the run can't hang.
    if (asked.length > 9) throw new Error('reads for ever');
    const next_cursor = next[cursor ?? ''];
    // Answers alternate between the two places where a next cursor may stand, beginning with
    // `page`.
    return asked.length % 2 === 0 ? { next_cursor } : { page: { next_cursor } };
  };
  for await (const _answer of readPages(load, options));
  return asked;
}

it.each([
  { next: {}, read: [undefined], why: 'a list of one page' },
  { next: { '': 'a', a: 'b', b: '' }, read: [undefined, 'a', 'b'], why: 'an empty cursor ends it' },
  { next: { '': 'a', a: 'a' }, read: [undefined, 'a'], why: 'the last page names itself' },
  { next: { '': 'a', a: 'b', b: 'a' }, read: [undefined, 'a', 'b'], why: 'pages lead in a circle' },
  { next: { a: 'a' }, options: { from: 'a' }, read: ['a'], why: 'nothing came since' },
  { next: { '': 'a', a: 'b' }, options: { maxPages: 2 }, read: [undefined, 'a'], why: 'enough' },
])('reads each page once: $why', async ({ next, options, read }) => {
  expect(await cursorsRead(next as Record<string, string>, options)).toEqual(read);
});
