import { expect, it } from 'vitest';
import { boldTitleOf, splitThinkingTitle } from './thinkingText.ts';

it.each([
  { line: '**Reading the code**', title: 'Reading the code' },
  { line: '  __看代码__：', title: '看代码' },
  { line: '** **', title: undefined },
  { line: '**a** and **b**', title: undefined },
  { line: '**Reading** the code', title: undefined },
])('"$line" has the title $title', ({ line, title }) => {
  expect(boldTitleOf(line)).toBe(title);
});

it('takes the last title out of the text', () => {
  expect(splitThinkingTitle('**First**\n one \n\n**Second**:\ntwo')).toEqual({
    title: 'Second',
    lines: ['one', 'two'],
  });
});
