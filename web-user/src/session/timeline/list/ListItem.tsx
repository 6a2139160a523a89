import type { ReactNode } from 'react';
import { classNames } from '#kit/ui/index.ts';

export interface ListItemProps {
  index: number;
  rowKey: string;
  kind: string;
  /** It is still being written. */
  streaming?: boolean;
  className?: string;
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
  ref,
  children,
}: ListItemProps) {
  return (
    <div
      ref={ref}
      className={classNames('tl-item', className)}
      data-index={index}
      data-key={rowKey}
      data-kind={kind}
      data-streaming={streaming ? '' : undefined}
    >
      {children}
    </div>
  );
}
