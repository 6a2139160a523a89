/*
 * Checks documents by what a reader gets to see. `show` renders one within the fakes that it
 * needs, and `read` turns the result into a string in which links, previews, code and emphasis are
 * marked, so that most cases are a pair of source and outcome. The other tests click links, watch
 * the cache, or feed in text that is hard to parse and only has to come out at all.
 */
import { createLruCache } from '@qd/core/lruCache.ts';
import { fireEvent, render, screen } from '@testing-library/react';
import { describe, expect, it, vi } from 'vitest';
import { PlatformProvider } from '#app/platform/PlatformProvider.tsx';
import { PreviewOpenProvider } from '../preview-links/previewOpener.ts';
import { fakePlatform } from '#testing/fakePlatform.ts';
import { initI18n } from '#kit/text/language.ts';
import { LazyMarkdown } from './LazyMarkdown.tsx';
import { LinkedFileContext } from './linkedFiles.ts';
import { Markdown, type MarkdownProps } from './Markdown.tsx';
import { MarkdownCacheProvider, type MarkdownCache } from './MarkdownCacheProvider.tsx';

/**
 * Opens nothing, since the tests look only at which addresses become previews.
 */
const opener = { open: async () => {}, scope: 's1' };
/**
 * Shared by all tests here. The one on links expects exactly one call, so an outside link clicked
 * in an earlier test would upset its count unless the mock is reset.
 */
const openExternal = vi.fn<(url: string) => void>();

function show(props: MarkdownProps, cache?: MarkdownCache): HTMLElement {
  const { container } = render(
    <PlatformProvider platform={fakePlatform({ openExternal })}>
      <PreviewOpenProvider value={opener}>
        <MarkdownCacheProvider cache={cache}>
          <Markdown {...props} />
        </MarkdownCacheProvider>
      </PreviewOpenProvider>
    </PlatformProvider>,
  );
  return container;
}

/** What a document shows, with ‹previews›, [links](address), `code` and *bold* and ~struck~ words. */
function read(text: string): string {
  const container = show({ text });
  const marked: [selector: string, mark: (element: Element) => string][] = [
    ['.pvw-ln', ({ textContent }) => `‹${textContent}›`],
    ['a[href]', (link) => `[${link.textContent}](${link.getAttribute('href')})`],
    ['code', ({ textContent }) => `\`${textContent}\``],
    ['strong', ({ textContent }) => `*${textContent}*`],
    ['del', ({ textContent }) => `~${textContent}~`],
  ];
  // The order matters, as each element gives way to plain text. Links go before bold, so bold
  // around a link still holds the link's marks; the other way round, its `textContent` would have
  // lost the address.
  for (const [selector, mark] of marked) {
    // `querySelectorAll` returns a fixed list, so replacing elements doesn't disturb the loop.
    for (const element of container.querySelectorAll(selector)) element.replaceWith(mark(element));
  }
  return container.textContent;
}

describe('an address of a running web app', () => {
  // The scheme is dropped, and a preview path reads as the address behind it: `port=3000&path=/x`
  // becomes `localhost:3000/x`. Ports 0, 99999 and 123456 lie outside 1 to 65535 and stay text, as
  // does an address within a longer word. Closing punctuation stays outside, but the paired
  // bracket in `a_(b)` belongs to the address. Inline code becomes a preview only if the address
  // is all of it; a code block stays code.
  it.each([
    ['打开 http://localhost:3000/app，再登录', '打开 ‹localhost:3000/app›，再登录'],
    ['在127.0.0.1:8080和10.0.0.7:81/。', '在‹127.0.0.1:8080›和‹10.0.0.7:81/›。'],
    ['(see localhost:80/a_(b).)', '(see ‹localhost:80/a_(b)›.)'],
    [
      'localhost:0, localhost:99999, localhost:123456',
      'localhost:0, localhost:99999, localhost:123456',
    ],
    [
      'me@localhost:3000 mylocalhost:3000 8.8.8.8:80',
      'me@localhost:3000 mylocalhost:3000 8.8.8.8:80',
    ],
    ['`localhost:3000` but `localhost:3000.`', '‹localhost:3000› but `localhost:3000.`'],
    ['[my app](http://localhost:3000/)', '‹localhost:3000/›'],
    ['See /p/abc/preview?port=3000&path=/x).', 'See ‹localhost:3000/x›).'],
    [
      '`/p/abc/preview?port=3000`, not x/p/abc/preview?port=1',
      '‹localhost:3000›, not x/p/abc/preview?port=1',
    ],
    ['/p/abc/preview?port=0 localhost:3000', '/p/abc/preview?port=0 ‹localhost:3000›'],
    ['```\nlocalhost:3000\n```', '`localhost:3000\n`'],
  ])('in %s', (text, shown) => {
    expect(read(text)).toBe(shown);
  });
});

describe('a URL that a Chinese sentence follows', () => {
  // A bare URL ends at the full-width comma. Where the source itself marks the end, with brackets
  // or `<…>`, the comma is part of the address and shows up encoded as `%EF%BC%8C`.
  it.each([
    [
      '打开https://a.example/x，运行`npm run dev`，用**演示账号**登录',
      '打开[https://a.example/x](https://a.example/x)，运行`npm run dev`，用*演示账号*登录',
    ],
    [
      '**见 www.a.example**，`http://b，c`',
      '*见 [www.a.example](http://www.a.example)*，`http://b，c`',
    ],
    [
      '[文档](https://a.example/，b)和<https://a.example/（b）>',
      '[文档](https://a.example/%EF%BC%8Cb)和[https://a.example/（b）](https://a.example/%EF%BC%88b%EF%BC%89)',
    ],
  ])('ends before it: %s', (text, shown) => {
    expect(read(text)).toBe(shown);
  });
});

// A link with a refused address leaves its words, also when `javascript:` is spelled with
// character references. An image turns into a link named by its description, except within another
// link, whose address wins. Inline HTML loses its tags but keeps its words, while HTML blocks go
// entirely. A single `~` is a range, only a double one strikes out.
it.each([
  ['[x](javascript:alert(1)) [y](&#106;avascript&colon;alert(1)) [z](//evil.example)', 'x y z'],
  ['![chart](https://a.example/c.png)', '[chart](https://a.example/c.png)'],
  ['![](https://a.example/c.png)', '[Image](https://a.example/c.png)'],
  ['![chart](javascript:alert(1))', 'chart'],
  ['[![Build](b.svg)](https://ci.example)', '[Build](https://ci.example)'],
  [
    'a <b>c</b> <img src=x onerror=alert(1)>\n\n<div>gone</div>\n\n<script>alert(1)</script>',
    'a c \n\n',
  ],
  ['它是**“重点”**的', '它是*“重点”*的'],
  ['20~25 分钟，或 30~35 分钟，~~不是 40~~', '20~25 分钟，或 30~35 分钟，~不是 40~'],
])('shows %s as %s', (text, shown) => {
  // The name for an image without a description is translated, and the case expects the English
  // `Image`.
  initI18n({ initial: 'en' });
  expect(read(text)).toBe(shown);
});

it('opens links outside the app, and those within the document in place', () => {
  // The anchor is the heading in lower case without its punctuation, with a hyphen for the blank:
  // `What’s 新?` gives `whats-新`.
  show({
    text: '[out](https://a.example) [down](#whats-新) note[^1]\n\n## What’s 新?\n\n[^1]: Here',
  });
  const address = location.href;

  fireEvent.click(screen.getByText('out'));
  expect(openExternal).toHaveBeenCalledExactlyOnceWith('https://a.example');
  fireEvent.click(screen.getByText('down'));
  // The focus moves to the target, so the keyboard goes on from there.
  expect(document.activeElement?.tagName).toBe('H2');
  fireEvent.click(screen.getByText('1'));
  expect(document.activeElement?.textContent).toContain('Here');
  expect(openExternal).toHaveBeenCalledOnce();
  // Jumps within the document must leave the page's own address alone.
  expect(location.href).toBe(address);
});

it('opens the files to which a document links where it can, and links to none elsewhere', () => {
  initI18n({ initial: 'en' });
  const text = '[Set-up](docs/setup.md) ![Plan](plan.png)';
  // `read` provides no way to open files, so relative links come out as mere words.
  expect(read(text)).toBe('Set-up Plan');

  const openFile = vi.fn();
  render(
    <LinkedFileContext value={openFile}>
      <Markdown text={text} />
    </LinkedFileContext>,
  );
  for (const link of screen.getAllByRole('link')) fireEvent.click(link);
  // The paths arrive as the document has them; resolving them is left to whoever opens the file.
  expect(openFile.mock.calls).toEqual([['docs/setup.md'], ['plan.png']]);
});

it('names the box of a task by the task', () => {
  const container = show({ text: '- [x] *do* it\n  - [ ] so\n\n1. [ ] a\n\n   b' });
  const boxes = Array.from(container.querySelectorAll('input'));
  // Emphasis is dropped from the name, a nested task isn't part of its parent's, and only the
  // first paragraph counts: `a`, not `b`.
  expect(boxes.map(({ ariaLabel }) => ariaLabel)).toEqual(['do it', 'so', 'a']);
});

it('parses a document once, unless it is long or streams', () => {
  const cache: MarkdownCache = createLruCache({ maxEntries: 9 });
  const set = vi.spyOn(cache, 'set');
  show({ text: 'a' }, cache);
  show({ text: 'a' }, cache);
  expect(set.mock.calls.map(([text]) => text)).toEqual(['a', 'a']);
  // Both renders store a value, but it is the same object: the second took the parsed result from
  // the cache.
  expect(set.mock.calls[0]?.[1]).toBe(set.mock.calls[1]?.[1]);

  // One character more than 65,536 is too long to be kept, and text that streams isn't kept
  // either, so `a` remains the only entry.
  show({ text: 'a'.repeat(65_537) }, cache);
  show({ text: 'b', phrases: true }, cache);
  expect(cache.size).toBe(1);
});

it('puts phrases into elements of their own, as long as the style sheet says', () => {
  const phrasesOf = (text: string) =>
    Array.from(
      show({ text, phrases: true }).querySelectorAll('.ar-ck'),
      (span) => span.textContent,
    );
  // Chinese is cut after a few characters or at punctuation, other text by words with their blank.
  expect(phrasesOf('你好，世界 **open it**')).toEqual(['你好，', '世界 ', 'open ', 'it']);

  document.documentElement.style.setProperty('--tv-stream-phrase', '1');
  expect(phrasesOf('你好')).toEqual(['你', '好']);
  // The property sits on the root of the page, where later tests would find it.
  document.documentElement.style.removeProperty('--tv-stream-phrase');
});

// Each of them would take the parser minutes, or break it.
it.each([
  ['unmatched marks', '中*a_'.repeat(20_000)],
  ['nested emphasis', '*a '.repeat(5_000) + 'b*'.repeat(5_000)],
  ['nested images', '!['.repeat(5_000) + '](a)'.repeat(5_000)],
  ['open links', '[a]('.repeat(20_000)],
  ['nested lists', '- '.repeat(20_000)],
  ['nested quotes', '>'.repeat(50_000)],
  ['nested footnotes', '[^a]: '.repeat(4_000)],
  ['a long code block', `\`\`\`ts\n${'let x;\n'.repeat(100_000)}\`\`\``],
  ['a wide table', `${'|a'.repeat(2_000)}\n${'|-'.repeat(2_000)}\n${'|a\n'.repeat(500)}`],
])('survives %s', (_, text) => {
  // Finishing in time is the real check; of the content it asks only that there is some.
  expect(show({ text }).textContent).not.toBe('');
});

it('sets data without blanks apart, which would hold up the page', () => {
  // 5,000 characters without a place to break a line; they are set apart even within bold.
  const data = 'x'.repeat(5_000);
  const container = show({ text: `words **${data}** words` });
  expect(container.querySelector('.long-word')?.textContent).toBe(data);
});

it('shows the plain text until the parser is loaded', async () => {
  const { container } = render(<LazyMarkdown text="**a**" />);
  // The parser's import settles later, even if the module is loaded already, so the first render
  // has the source with its asterisks.
  expect(container.querySelector('p.md-plain')?.textContent).toBe('**a**');
  // The search wants the whole text to be `a`, so it passes over `**a**` and waits for the parsed
  // document.
  expect((await screen.findByText('a')).tagName).toBe('STRONG');
});
