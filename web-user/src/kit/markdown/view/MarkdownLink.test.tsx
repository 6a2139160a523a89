/*
 * Checks where links in a text may lead, who handles a click on them and when they get a short
 * look. Each test draws real Markdown and reads the resulting element, so decoding, address checks
 * and drawing are tested together.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { describe, expect, it, vi } from 'vitest';
import { MarkdownBlocks, MarkdownEnvProvider, type MarkdownEnv } from '../index.ts';

function show(markdown: string, env: MarkdownEnv = {}) {
  return render(
    <MarkdownEnvProvider value={env}>
      <MarkdownBlocks raw={markdown} />
    </MarkdownEnvProvider>,
  );
}

describe('a link in a text', () => {
  // Each row has the source, the href without an opener, and the href with one; null means that no
  // link is drawn. In the row with &colon; only the numeric entity is decoded, so the result has
  // no scheme and is a relative path. That is harmless as a link, but nothing an opener gets.
  it.each([
    ['[a](docs/b.md)', 'docs/b.md', null],
    ['[a](mailto:ann@a.example)', 'mailto:ann@a.example', 'mailto:ann@a.example'],
    ['[a](javascript:alert(1))', null, null],
    ['[a](&nbsp;javascript:alert(1))', null, null],
    ['[a](&#106;avascript&colon;alert(1))', 'javascript&colon;alert(1)', null],
    ['[a](//evil.example)', null, null],
  ])('%s leads to %s, and %s where the app opens links itself', (markdown, href, openable) => {
    const { container, rerender } = show(markdown);
    const hrefOf = () => container.querySelector('a')?.getAttribute('href') ?? null;
    expect(hrefOf()).toBe(href);

    rerender(
      <MarkdownEnvProvider value={{ openLink: vi.fn() }}>
        <MarkdownBlocks raw={markdown} />
      </MarkdownEnvProvider>,
    );
    expect(hrefOf()).toBe(openable);
    expect(container.textContent).toBe('a');
  });

  // The second source has raw HTML around the link, and clicks must reach the app just the same.
  it.each(['[a](https://a.example)', '<b>[a](https://a.example)</b>'])(
    'hands clicks to the app: %s',
    (markdown) => {
      const env = { openLink: vi.fn(), linkMenu: vi.fn() };
      show(markdown, env);
      const link = screen.getByRole('link');

      // fireEvent returns false when a handler has prevented the default, so the browser doesn't
      // follow the link as well.
      expect(fireEvent.click(link, { ctrlKey: true })).toBe(false);
      expect(env.openLink).toHaveBeenCalledWith('https://a.example', { external: true });
      expect(fireEvent.contextMenu(link, { clientX: 3, clientY: 4 })).toBe(false);
      expect(env.linkMenu).toHaveBeenCalledWith('https://a.example', { x: 3, y: 4, target: link });
    },
  );

  it('is a chip when it leads to a known site, with the author’s words where they say more', () => {
    const file = 'https://github.com/ann/boat/blob/main/src/hull.ts';
    show(`https://github.com/ann/boat/pull/7 and [the hull](${file})`, {
      linkRefs: { lang: 'en', repo: 'ann/boat' },
    });
    const [change, hull] = screen.getAllByRole('link');
    expect(change?.textContent).toBe('PR #7');
    expect(change?.dataset).toMatchObject({
      tip: 'ann/boat · PR #7',
      tipSub: 'github.com/ann/boat/pull/7',
    });
    // The words differ from the address here, so they stay, while the bare address above gives way
    // to a label.
    expect(hull?.textContent).toBe('the hull');
  });
});
