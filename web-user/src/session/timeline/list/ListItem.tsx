import type { ReactNode } from 'react';
import { classNames } from '#kit/ui/index.ts';

export interface ListItemProps {
  index: number;
  rowKey: string;
  kind: string;
  /** It is still being written. */
  streaming?: boolean;
  className?: string;
  lang?: string;
  ref: (element: HTMLElement | null) => void;
  children: ReactNode;
}

/** The place of one row in the list. The page around finds rows by these attributes. */
export function ListItem({
  index,
  rowKey,
  kind,
  streaming,
  className,
  lang,
  ref,
  children,
}: ListItemProps) {
  return (
    <div
      ref={ref}
      className={classNames('tl-item', className)}
      lang={lang}
      data-index={index}
      data-key={rowKey}
      data-kind={kind}
      data-streaming={streaming ? '' : undefined}
    >
      {children}
    </div>
  );
}
