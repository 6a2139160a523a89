/*
 * Checks how a growing text is cut by `splitStream` and how its tail is read by `lexTail`. Fixed
 * rows pin down single cases, while loops over the prefixes of a text imitate a stream. Two rules
 * run through it: the done pieces and the tail joined give back the text, and a piece that is done
 * stays as it is when more arrives. The last test puts random mixtures of marks and words through
 * the split, the full lexer and the tail lexer.
 */
import * as fc from 'fast-check';
import { describe, expect, it } from 'vitest';
import { ANSWERS } from '#gallery/sections/answerTexts.ts';
import { lexMarkdown } from './lexer.ts';
import { lexTail, splitStream } from './stream.ts';
import { childTokens } from './tokens.ts';

describe('splitStream', () => {
  // A row holds a title, the text, the done pieces and the tail. In the row with old line breaks,
  // `\r\n` and a lone `\r` turn into `\n` before the cut, so the pieces don't repeat the source
  // byte for byte.
  it.each([
    ['one block', 'one', [], 'one'],
    ['blank lines alone', '\n\n', [], '\n\n'],
    ['the last block with the blank lines behind it', 'a\n\n\nb\n\n', ['a\n\n\n'], 'b\n\n'],
    ['old line breaks', 'a\r\n\r\nb\rc', ['a\n\n'], 'b\nc'],
    ['code without its end', 'a\n\n```js\nx\n\ny', ['a\n\n'], '```js\nx\n\ny'],
    ['an open container', 'a\n\n<details>\n\nb\n\nc', ['a\n\n'], '<details>\n\nb\n\nc'],
    [
      'a closed one',
      '<details>\n\nb\n\n</details>\n\nc',
      ['<details>\n\nb\n\n</details>\n\n'],
      'c',
    ],
    ['code in an open one', '<div>\n\n```\nx', ['<div>\n\n'], '```\nx'],
  ])('keeps as the tail: %s', (_what, text, done, tail) => {
    expect(splitStream(text)).toEqual({ done, tail });
  });

  it('lets a container hold back only so much', () => {
    // 900 times five characters make 4500, more than the 4000 an open container may hold back. The
    // `<div>` and the long paragraph are therefore done although no end tag came.
    const text = `<div>\n\n${'word '.repeat(900)}\n\nnext`;
    expect(splitStream(text).tail).toBe('next');
  });

  it('never changes what is done', () => {
    const text = `${ANSWERS.en.answer}\n\n${ANSWERS.en.elements}`;
    let before: string[] = [];
    for (let length = 1; length <= text.length; length += 1) {
      const { done, tail } = splitStream(text.slice(0, length));
      expect(done.join('') + tail).toBe(text.slice(0, length));
      // More pieces may have been added, but the earlier ones must be equal, since they are drawn
      // only once. Comparing with the step before is enough: equality carries over from step to
      // step.
      expect(done.slice(0, before.length)).toEqual(before);
      before = done;
    }
  });
});

describe('lexTail', () => {
  // Goes one level down, to what is inside the blocks, and shows `raw`, where the marks added at
  // the end become visible: `**b` comes back as `**b**`.
  const kinds = (tail: string) =>
    lexTail(tail)
      .flatMap(childTokens)
      .map(({ type, raw }) => `${type}:${raw}`);

  it.each([
    ['a **b', ['text:a ', 'strong:**b**']],
    ['a [b](https://exa', ['text:a b']],
    ['a [^1', ['text:a']],
    ['a <deta', ['text:a']],
    ['a\n-', ['text:a']],
    ['a\n``', ['text:a']],
  ])('reads "%s" as if it were complete', (tail, expected) => {
    expect(kinds(tail)).toEqual(expected);
  });

  it.each([
    '| a | *b',
    '| a | *b* |',
    '| a | *b* |\n',
    '| a | *b* |\n| -',
    '| a | *b* |\n|--|-:|\n',
  ])('shows a table from its first line on: %j', (tail) => {
    // The second line is missing, half there or complete in these tails. As long as it has too few
    // dashes for two columns, `|-|-|` takes its place, so the head has the same cells at each
    // step.
    expect(lexTail(tail)[0]).toMatchObject({
      type: 'table',
      header: [{ text: 'a' }, { text: '*b*' }],
    });
  });

  it.each([
    ['```js title\nconst a', { lang: 'js title', text: 'const a', open: true }],
    ['~~~\n```\n', { lang: '', text: '```', open: true }],
    ['```js\nx\n```', { lang: 'js', text: 'x', open: false }],
    ['```js\nx\n``', { text: 'x', open: true }],
    ['~~~\nx\n``', { text: 'x\n``', open: true }],
  ])('knows whether code has ended: %j', (tail, expected) => {
    // Two backticks on the last line are dropped after a fence of backticks, as they may be the
    // start of its end. After a fence of tildes they can't be, and stay in the code.
    expect(lexTail(tail)[0]).toMatchObject({ type: 'code', ...expected });
  });

  it('never takes words for a heading, nor marks for words, on the way to a list or code', () => {
    const text = 'Items:\n- one\n  - two\n- three\n\n---\n\n***\n\n```js\nx\n```';
    // Takes the prefixes from the empty one up to the text without its last character, cut first
    // and then read, as in a stream.
    const steps = Array.from(text, (_, index) => lexTail(splitStream(text.slice(0, index)).tail));
    // The second half of the pattern finds paragraphs made of marks alone. `Items:` with a single
    // dash below is the risky step: read as it stands, it would be a heading.
    expect(JSON.stringify(steps)).not.toMatch(/"heading"|"paragraph","raw":"\W+"/);
  });

  it('knows it in a list and in a quote, too', () => {
    // The flag sits at a different depth in a list and in a quote, so it is looked for in the
    // whole tree as JSON.
    const isOpen = (tail: string) => JSON.stringify(lexTail(tail)).includes('"open":true');
    expect(['- a\n  ```js\n  x', '> - ```\n>   x'].map(isOpen)).toEqual([true, true]);
    expect(['- a\n  ```js\n  x\n  ```', '- ```\n  x\n  ```\n- b'].map(isOpen)).toEqual([
      false,
      false,
    ]);
  });
});

it('reads any text, and loses no character of it', async () => {
  const marks = [
    '# ',
    '- ',
    '> ',
    '\n',
    '\n\n',
    '```',
    '**',
    '_',
    '~~',
    '`',
    '[a](b)',
    '[^1]',
    ': ',
  ];
  const words = [
    'word',
    '中文，',
    '<b>',
    '<div>',
    '</div>',
    '|',
    '---',
    '    ',
    '\t',
    'https://a.b/c',
  ];
  const parts = fc.array(fc.constantFrom(...marks, ...words), { maxLength: 40 });
  await fc.assert(
    fc.property(parts, (texts) => {
      // No part contains `\r`, so nothing is normalised and the result can be compared with the
      // text itself.
      const text = texts.join('');
      const { done, tail } = splitStream(text);
      expect(done.join('') + tail).toBe(text);
      expect(
        lexMarkdown(text)
          .map(({ raw }) => raw)
          .join(''),
      ).toBe(text);
      expect(lexTail(tail).map(({ type }) => type)).not.toContain('plainText');
    }),
    { numRuns: 500 },
  );
});
