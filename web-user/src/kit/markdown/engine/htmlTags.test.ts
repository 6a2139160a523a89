import { describe, expect, it } from 'vitest';
import { htmlGroupEnd, needsHtml, textOfHtml } from './htmlTags.ts';
import { lexMarkdown } from './lexer.ts';

describe('needsHtml', () => {
  it.each([
    ['a <b>bold</b> word', true],
    ['<DIV>\n\nx', true],
    ['- list\n  - with <kbd>K</kbd>', true],
    ['| a |\n| - |\n| <u>b</u> |', true],
    ['hidden <!-- note --> here', true],
    ['a<br>b <BR/> c', false],
    ['List<String>, <T>, <I>, <B>, <Div>', false],
    ['`<b>` and 1 < 2 > 0', false],
  ])('"%s": %s', (text, expected) => {
    expect(lexMarkdown(text).some((token) => needsHtml(token))).toBe(expected);
  });
});

describe('htmlGroupEnd', () => {
  it.each([
    ['<details>\n\na\n\nb\n\n</details>\n\nc', '</details>'],
    ['<div>\n\n<div>\n\na\n\n</div>\n\nb\n\n</div>\n\nc', '</div>'],
    ['<div/>\n\nb', '<div/>'],
    ['</div>\n\nb', '</div>'],
    ['<!-- <div> -->\n\nb', '<!-- <div> -->'],
    ['<section>\n\nnever closed', 'never closed'],
  ])('ends the first group of %j with "%s"', (text, last) => {
    const tokens = lexMarkdown(text);
    const end = htmlGroupEnd(tokens, 0);
    expect(tokens[end]?.raw).toBe(last);
    // The outer one of two, not the inner.
    expect(tokens.slice(end + 1).map(({ raw }) => raw)).not.toContain(last);
  });
});

it('keeps of HTML what a reader sees', () => {
  expect(textOfHtml('<p>List<String><br/>a<!-- b --></p><!-- open')).toBe('List<String>\na');
});
