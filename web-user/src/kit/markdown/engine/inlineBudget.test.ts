import type { Token } from 'marked';
import { describe, expect, it } from 'vitest';
import { cpuTimeMs } from '#testing/cpuTime.ts';
import { lexCached, lexMarkdown } from './lexer.ts';
import { childTokens } from './tokens.ts';

const kindsIn = ([paragraph]: readonly Token[]) =>
  new Set(paragraph && childTokens(paragraph).map(({ type }) => type));

it.each([
  ['*a **a ', 'a** a* '],
  ['*a ~~a ', 'a~~ a* '],
])('reads thousands of marks within marks at once: %s', (open, close) => {
  const text = open.repeat(3250) + close.repeat(3250);
  // It took three seconds and more when each mark was read again within the next.
  expect(cpuTimeMs(() => lexMarkdown(text))).toBeLessThan(2500);
  expect(lexMarkdown(text)[0]).toMatchObject({ type: 'paragraph', raw: text });
  expect(kindsIn(lexMarkdown(open.repeat(5) + close.repeat(5)))).toContain('em');
});

describe('a paragraph full of marks that nothing closes', () => {
  it.each([
    '*a ',
    '**a ',
    '_a ',
    '~a ',
    '~~a ',
    '`a ',
    '"*a',
    '*a**b ',
    '**中。',
    '*',
    '_',
    '[*a ',
  ])('is read at once, with "%s" in it thousands of times', (marks) => {
    for (const before of ['', '中', '中*a ']) {
      const text = before + marks.repeat(24_000 / marks.length);
      const tokens = lexMarkdown(text);
      expect(tokens.map(({ raw }) => raw).join('')).toBe(text);
      expect(tokens[0]?.type).not.toBe('plainText');
    }
  });

  it('loses only the costly kind', () => {
    const text = `中\`code\` ~~old~~ ${'*a '.repeat(3000)}`;
    expect(kindsIn(lexMarkdown(text))).toEqual(new Set(['text', 'codespan', 'del']));
  });

  it('is plain text when it stays too costly', () => {
    const text = `中\`code\` ${'*a ~b '.repeat(3000)}`;
    expect(kindsIn(lexMarkdown(text))).toEqual(new Set(['text', 'codespan']));
    const worse = `中\`code\` ${'*a '.repeat(20_000)}`;
    expect(kindsIn(lexMarkdown(worse))).toEqual(new Set(['text']));
  });

  it('is remembered by its beginning while it grows, but not for results that are kept', () => {
    const beginning = `中**bold** ${'x '.repeat(150)}`;
    const costly = beginning + '*a '.repeat(5000);
    const harmless = beginning + 'x '.repeat(9000);
    expect(kindsIn(lexMarkdown(`${harmless}y`))).toContain('strong');
    expect(kindsIn(lexMarkdown(costly))).not.toContain('strong');

    expect(kindsIn(lexMarkdown(harmless))).not.toContain('strong');
    expect(kindsIn(lexMarkdown(beginning))).toContain('strong');
    expect(kindsIn(lexCached(harmless))).toContain('strong');
  });
});
