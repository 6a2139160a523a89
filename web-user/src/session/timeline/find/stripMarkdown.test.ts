import { expect, it } from 'vitest';
import { cpuTimeMs } from '#testing/cpuTime.ts';
import { stripMarkdown } from './stripMarkdown.ts';

it.each([
  ['```ts\nlet a;\n```', 'let a;'],
  ['![plan](a.png) and [the **docs**](https://a.test) and [b][1]', 'plan and the docs and b'],
  ['Text\n\n[1]: https://a.test\n\nMore', 'Text\n\nMore'],
  ['## Title\n> quoted\n> more', 'Title\nquoted\nmore'],
  ['| a | b |\n| --- | ---: |\n| 1 | 2 |', '| a | b |\n\n| 1 | 2 |'],
  ['**bold** ~~gone~~ __x__ ** no **', 'bold gone x ** no **'],
  ['run `npm test`', 'run npm test'],
])('reads %j as %j', (markdown, text) => {
  expect(stripMarkdown(markdown)).toBe(text);
});

it.each(['[', '[a](', '**a ', '|', ' ', '`a ', '> '])(
  'takes no time for a long line of "%s"',
  (mark) => {
    const line = `x${mark.repeat(100_000 / mark.length)}`;
    expect(cpuTimeMs(() => stripMarkdown(line))).toBeLessThan(500);
  },
);
