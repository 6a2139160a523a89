/*
 * Measures in a browser how the stylesheet shares a host's width between the page and the drawer,
 * with `--dw-w` set by hand.
 */
import { render, screen } from '@testing-library/react';
import type { CSSProperties } from 'react';
import { expect, it } from 'vitest';
import { page } from 'vitest/browser';
import '#kit/ui/theme/tokens.css';
import './drawer.css';

// In the third row 336 is 656 − 320, although the drawer takes 500, so the two overlap by 180. In
// the last, only 144 would remain, yet the page keeps 260.
it.each([
  { total: 1000, drawer: 540, left: 460, why: 'there is room for both' },
  { total: 656, drawer: 320, left: 336, why: 'the page gives way to the narrowest drawer' },
  { total: 656, drawer: 500, left: 336, why: 'a wider one covers the page' },
  { total: 464, drawer: 320, left: 260, why: 'nobody could read in less' },
])(
  'leaves $left px to the page beside $drawer of $total: $why',
  async ({ total, drawer, left }) => {
    await page.viewport(1200, 800);
    render(
      <div className="dw-on" style={{ width: total, '--dw-w': `${drawer}px` } as CSSProperties}>
        <main className="page-main" />
      </div>,
    );
    expect(screen.getByRole('main').clientWidth).toBe(left);
  },
);
