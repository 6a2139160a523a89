import { useMemo, useState, type ReactNode } from 'react';
import { FindBar } from './FindBar.tsx';
import { textNodes } from './findPaint.ts';
import type { FindTarget } from './findTarget.ts';

/** For lines of code: Ctrl and F find in them while they have the focus. */
export const findInLines = (lines: FindTarget): ReactNode => <FindBar target={lines} isFile />;

export interface FindableTextProps {
  label: string;
  className: string;
  children: ReactNode;
}

/** A document that scrolls, and in which Ctrl and F find while it has the focus. */
export function FindableText({ label, className, children }: FindableTextProps) {
  const [container, setContainer] = useState<HTMLElement | null>(null);
  const target = useMemo(
    (): FindTarget | null =>
      container && {
        // All of it is in the page.
        keys: ['text'],
        textAt: () =>
          textNodes(container.lastElementChild!)
            .map(({ data }) => data)
            .join('\n'),
        reveal() {},
        container,
      },
    [container],
  );
  return (
    <div ref={setContainer} className={className} role="region" aria-label={label} tabIndex={0}>
      {target && <FindBar target={target} isFile />}
      <div data-index={0}>{children}</div>
    </div>
  );
}
