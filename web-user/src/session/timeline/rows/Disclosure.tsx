import type { ReactNode } from 'react';
import { Collapse } from './Collapse.tsx';
import { useLingering } from './useLingering.ts';

export interface DisclosureProps {
  open: boolean;
  children: ReactNode;
}

/** A region that opens and closes below its row. Its content is in the page only while it shows. */
export function Disclosure({ open, children }: DisclosureProps) {
  const isInPage = useLingering(open, '--tv-duration-slow', 350);
  return <Collapse open={open}>{isInPage && children}</Collapse>;
}
