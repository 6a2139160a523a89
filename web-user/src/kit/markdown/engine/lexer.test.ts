import { describe, expect, it } from 'vitest';
import { lexCached, lexMarkdown } from './lexer.ts';
import { collectRefs } from './refs.ts';
import { childTokens } from './tokens.ts';

/** The inline tokens of the first block, each as its kind and source. */
const inline = (text: string, [block] = lexMarkdown(text)) =>
  block && childTokens(block).map(({ type, raw }) => `${type}:${raw}`);

describe('lexMarkdown', () => {
  it.each([
    [
      '见 https://a.example/x，[文档](/y)',
      ['link:https://a.example/x', 'text:，', 'link:[文档](/y)'],
    ],
    ['（https://a.example/x）。', ['link:https://a.example/x', 'text:）。']],
    ['(https://a.example/x(1))。', ['link:https://a.example/x(1)', 'text:)。']],
    ['www.a.example、b', ['link:www.a.example', 'text:、b']],
    ['https://a.example/一', ['link:https://a.example/一']],
  ])('ends the address in "%s" where the sentence goes on', (text, expected) => {
    expect(inline(text)?.filter((token) => !/^text:[见（(] ?$/.test(token))).toEqual(expected);
  });

  it('lets emphasis open and close beside Chinese marks', () => {
    expect(inline('**注意：**请看')).toEqual(['strong:**注意：**', 'text:请看']);
  });

  it('strikes out between two tildes, not between ranges', () => {
    expect(inline('20~25 分钟，30~35 分钟 ~~40~~')).toContain('del:~~40~~');
    expect(inline('20~25 分钟，30~35 分钟')?.join('')).not.toContain('del');
  });

  it('knows the definitions of the whole answer', () => {
    const refs = collectRefs('[docs]: https://a.example\n[^1]: note');
    expect(inline('[Docs] and [^1]', lexMarkdown('[Docs] and [^1]', refs))).toEqual([
      'link:[Docs]',
      'text: and ',
      'footnoteRef:[^1]',
    ]);
  });

  it('takes indented lines into a footnote', () => {
    const [note] = lexMarkdown('[^1]: one\n   *two*\n\tthree\n\nfour');
    expect(note).toMatchObject({ type: 'footnoteDef', id: '1' });
    expect(note && 'tokens' in note && note.tokens?.map(({ raw }) => raw).join('')).toBe(
      'one\n*two*\nthree',
    );
  });

  it('leaves a table as text that would grow into far more cells than it has', () => {
    const table = (rows: string) => `${'|a'.repeat(200)}\n${'|-'.repeat(200)}\n${rows}`;
    const kinds = (text: string) => lexMarkdown(text).map(({ type }) => type);
    expect(kinds(table('|a\n'.repeat(50)))).toEqual(['table']);
    expect(kinds(table(`${'|a'.repeat(200)}\n`.repeat(200)))).toEqual(['table']);
    expect(kinds(table('|a\n'.repeat(999)))).toEqual(['paragraph']);
  });

  it('shows what is nested too deeply as it is written', () => {
    const text = '> '.repeat(100_000);
    expect(lexMarkdown(text)).toEqual([{ type: 'plainText', raw: text }]);
  });
});

it('reads a finished text once for each set of links', () => {
  const refs = collectRefs('[a]: /x');
  expect(lexCached('see [a]')).toBe(lexCached('see [a]'));
  expect(lexCached('see [a]', refs)).not.toBe(lexCached('see [a]'));
  expect(lexCached('see [a]', refs, 'hash')).toBe(lexCached('see [a]', refs, 'hash'));
  expect(lexCached('see [b]', refs, 'hash')).not.toBe(lexCached('see [a]', refs, 'hash'));
});
