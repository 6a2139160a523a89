import type { ReactNode } from 'react';
import { SettingsRow } from '#kit/ui/index.ts';
import './sourceRow.css';

export interface SourceRowProps {
  icon?: ReactNode;
  name: string;
  /** What stands beside the name. Each fact wraps as a whole: a `small`, a button, a badge. */
  facts?: ReactNode;
  /** What is wrong with the source, or special. */
  sub?: ReactNode;
  /** The row's actions. */
  children?: ReactNode;
}

/** A subscription, a key or the balance, in the list of model sources. */
export function SourceRow({ icon, name, facts, sub, children }: SourceRowProps) {
  return (
    <SettingsRow
      className="src"
      icon={icon ?? <span />}
      title={
        <span className="src-ln">
          <span className="src-nm">{name}</span>
          {facts}
        </span>
      }
      sub={sub}
    >
      {children}
    </SettingsRow>
  );
}
