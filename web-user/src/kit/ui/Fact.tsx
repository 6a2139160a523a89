import type { ReactNode } from 'react';

export interface FactProps {
  label: string;
  children: ReactNode;
}

/** One line of a description list (`dl`). */
export function Fact({ label, children }: FactProps) {
  return (
    <div>
      <dt>{label}</dt>
      <dd>{children}</dd>
    </div>
  );
}
