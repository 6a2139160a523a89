import { describe, expect, it } from 'vitest';
import { collectRefs, EMPTY_REFS } from './refs.ts';

describe('collectRefs', () => {
  it('numbers footnotes as the text refers to them, the others behind', () => {
    const text = [
      'See [^b], then [^a] and [^missing].',
      '```',
      '[^code]: not a note',
      '```',
      '[^a]: First  ',
      '[^b]: Second',
      '[^c]: Never used',
      '[^a]: Too late',
    ].join('\n');

    expect([...collectRefs(text).footnotes]).toEqual([
      ['b', { n: 1, text: 'Second' }],
      ['a', { n: 2, text: 'First' }],
      ['c', { n: 3, text: 'Never used' }],
    ]);
  });

  it('finds links, but none on a line that is still being written', () => {
    const line = '[Docs]: https://a.example "Title"';
    expect(collectRefs(line).links).toEqual({
      docs: { href: 'https://a.example', title: 'Title' },
    });
    expect(collectRefs(line, EMPTY_REFS, true)).toBe(EMPTY_REFS);
    expect(collectRefs(`${line}\nmore`, EMPTY_REFS, true).linksKey).not.toBe('');
  });

  it('gives the same object until a definition changes', () => {
    const before = collectRefs('[a]: /x\n\n[^1]: note');
    expect(collectRefs('[a]: /x\n\n[^1]: note\n\nand more', before)).toBe(before);
    expect(collectRefs('[a]: /y\n\n[^1]: note', before)).not.toBe(before);
    expect(collectRefs('list[0]: value')).toBe(EMPTY_REFS);
  });
});
