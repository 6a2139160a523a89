import { render } from '@testing-library/react';
import { expect, it } from 'vitest';
import { collectRefs, MarkdownBlocks } from './index.ts';

it.each([
  ['# a\n\n###### b', '<h2>a</h2><h6>b</h6>'],
  ['1. a\n   - b', '<ol><li>a<ul><li>b</li></ul></li></ol>'],
  ['3. a\n\n   b', '<ol start="3"><li><p>a</p><p>b</p></li></ol>'],
  ['> a\n\n---', '<blockquote><p>a</p></blockquote><hr>'],
  [
    '| a |\n| -: |\n| *b* |',
    '<div class="md-table"><table><thead><tr><th style="text-align: right;">a</th></tr></thead>' +
      '<tbody><tr><td style="text-align: right;"><em>b</em></td></tr></tbody></table></div>',
  ],
  ['a\n\n<br>\n\n<br/>*b*', '<p>a</p><p><br></p><p><br><em>b</em></p>'],
  ['a<br>b &lt;i&gt; List<String>', '<p>a<br>b &lt;i&gt; List&lt;String&gt;</p>'],
  [
    'a[^1] b[^2]\n\n[^1]: &quot;n&quot;',
    '<p>a<sup class="md-fnref" title="&quot;n&quot;">1</sup> b[^2]</p>' +
      '<div class="md-fn"><sup>1</sup> "n"</div>',
  ],
  [
    '<details>\n\n# a[^1]\n\n</details>\n\nList<T>\n\n[^1]: n',
    '<div class="md-html"><details><h2>a<sup class="md-fnref" title="n">1</sup></h2>\n</details></div>' +
      '<p>List&lt;T&gt;</p><div class="md-fn"><sup>1</sup> n</div>',
  ],
  ['<!-- nothing -->', ''],
])('draws %j', (markdown, html) => {
  const { container } = render(<MarkdownBlocks raw={markdown} refs={collectRefs(markdown)} />);
  expect(container.innerHTML).toBe(html);
});

it('shows tasks as boxes that can’t be ticked, with and without blank lines between them', () => {
  for (const markdown of ['- [x] *a*\n- [ ] b', '- [x] *a*\n\n- [ ] b']) {
    const { container } = render(<MarkdownBlocks raw={markdown} />);
    const boxes = Array.from(container.querySelectorAll('input'));
    expect(boxes.map(({ checked, disabled, ariaLabel }) => [checked, disabled, ariaLabel])).toEqual(
      [
        [true, true, 'a'],
        [false, true, 'b'],
      ],
    );
    expect(container.textContent).toBe('ab');
  }
});
