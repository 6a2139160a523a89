import { render } from '@testing-library/react';
import { expect, it } from 'vitest';
import { createHighlighter } from './createHighlighter.ts';
import { HighlightedCode } from './HighlightedCode.tsx';

it('colours code in a real worker, in both themes', async () => {
  const highlighter = createHighlighter();
  const code = 'def f():\n\n    return 1  # 一';
  const lines = await highlighter.code('key', code, 'python');
  highlighter.dispose();

  const { container } = render(
    <pre>
      <HighlightedCode lines={lines ?? []} />
    </pre>,
  );
  expect(container.textContent).toBe(code);

  const keyword = container.querySelector('.hl');
  const colorIn = (theme: string) => {
    document.documentElement.dataset.theme = theme;
    return keyword && getComputedStyle(keyword).color;
  };
  expect(keyword?.textContent).toBe('def');
  expect([colorIn('light'), colorIn('dark')]).toEqual([
    expect.stringMatching(/^oklch\(0\.53 /),
    expect.stringMatching(/^oklch\(0\.7/),
  ]);
});
