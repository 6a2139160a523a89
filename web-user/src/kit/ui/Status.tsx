import type { ComponentProps } from 'react';
import { useAnnouncement } from './announce.ts';

export interface StatusProps extends Omit<ComponentProps<'p'>, 'children'> {
  children: string;
}

/** What became of a search, for instance. A line that comes with its words isn't read out by itself. */
export function Status({ children, ...rest }: StatusProps) {
  useAnnouncement(children);
  return <p {...rest}>{children}</p>;
}
