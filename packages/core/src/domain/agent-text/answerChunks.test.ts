import * as fc from 'fast-check';
import { describe, expect, it } from 'vitest';
import { fnv1aHex, splitAnswerChunks, splitMarkdownBlocks } from './answerChunks.ts';

const TARGET = 20;
const LONG = 'x'.repeat(TARGET);

describe('splitMarkdownBlocks', () => {
  it.each([
    { why: 'at a blank line', text: `${LONG}\n\nnext`, blocks: 2 },
    { why: 'at a blank line, once the target is reached', text: `a\n\n${LONG}\n\nb`, blocks: 2 },
    { why: 'not without a blank line', text: `${LONG}\n${LONG}`, blocks: 1 },
    { why: 'not before the last, empty line', text: `${LONG}\n\n`, blocks: 1 },
    { why: 'not before an indented line', text: `- ${LONG}\n\n  more of the item`, blocks: 1 },
    { why: 'not inside fenced code', text: `\`\`\`\n${LONG}\n\n~~~\n\nb\n\`\`\``, blocks: 1 },
    { why: 'after fenced code', text: `~~~\n${LONG}\n~~~~\n\nb`, blocks: 2 },
    { why: 'after inline code like a fence', text: `\`\`\`a\`\`\` ${LONG}\n\nb`, blocks: 2 },
    {
      why: 'not inside an HTML block',
      text: `<details open>\n${LONG}\n\nb\n</details>`,
      blocks: 1,
    },
    { why: 'not inside a comment', text: `<!-- ${LONG}\n\nb -->`, blocks: 1 },
    { why: 'after an HTML block', text: `<DIV>${LONG}</DIV></div>\n\nb`, blocks: 2 },
    { why: 'after a self-closing tag', text: `<div class="a"/>${LONG}\n\nb`, blocks: 2 },
    { why: 'after a tag in inline code', text: `\`<div>\` ${LONG}\n\nb`, blocks: 2 },
    { why: 'after a tag in a comment', text: `<!-- <div> --> ${LONG}\n\nb`, blocks: 2 },
    {
      why: 'inside an HTML block that has grown to eight times the target',
      text: `<div>\n${`${LONG}\n`.repeat(8)}\nb\n\nc`,
      blocks: 2,
    },
  ])('cuts $why', ({ text, blocks }) => {
    expect(splitMarkdownBlocks(text, TARGET)).toHaveLength(blocks);
  });
});

describe('splitAnswerChunks', () => {
  const line = fc.constantFrom('', ' ', 'word', LONG, '```', '~~~~', '  - item', '<div>', '</div>');
  const answer = fc.array(line, { maxLength: 30 }).map((lines) => lines.join('\n'));

  it('cuts a growing answer as it would cut the whole, and loses none of it', async () => {
    await fc.assert(
      fc.property(answer, fc.array(fc.nat(200)), (text, lengths) => {
        let chunks = splitAnswerChunks('', undefined, TARGET);
        for (const length of [...lengths.toSorted((a, b) => a - b), text.length]) {
          chunks = splitAnswerChunks(text.slice(0, length), chunks, TARGET);
        }
        expect(chunks).toEqual(splitAnswerChunks(text, undefined, TARGET));
        expect(chunks.chunks.map(({ markdown }) => markdown).join('')).toBe(text);
      }),
    );
  });

  it('keeps the committed chunks while they still begin the answer', () => {
    const first = splitAnswerChunks(`${LONG}\n\nb`, undefined, TARGET);
    expect(first).toMatchObject({ committed: 1, committedLength: TARGET + 2 });

    const longer = splitAnswerChunks(`${LONG}\n\nb and more`, first, TARGET);
    expect(longer.chunks[0]).toBe(first.chunks[0]);

    const other = splitAnswerChunks('another answer', first, TARGET);
    expect(other.chunks.map(({ markdown }) => markdown)).toEqual(['another answer']);
  });
});

it.each([
  ['', '811c9dc5'],
  ['a', 'e40c292c'],
  ['foobar', 'bf9cf968'],
])('fnv1aHex of "%s" is the standard hash', (text, hash) => {
  expect(fnv1aHex(text)).toBe(hash);
});
