import type { ReactNode } from 'react';
import { SettingsRow } from '#kit/ui/index.ts';
import './sourceRow.css';

export interface SourceRowProps {
  /** 20 pixels wide. */
  logo: ReactNode;
  name: string;
  /** Stand beside the name, each wrapping as a whole: `small` texts, badges, buttons. */
  details?: ReactNode;
  /** Below the line. A `ms-warn` in it stands out. */
  sub?: ReactNode;
  /** The row's actions. */
  children?: ReactNode;
}

/** One source of models: a subscription, a key, or what the service itself provides. */
export function SourceRow({ logo, name, details, sub, children }: SourceRowProps) {
  return (
    <SettingsRow
      className="ms-row"
      logo={logo}
      title={
        <>
          <span className="ms-name">{name}</span>
          {details}
        </>
      }
      sub={sub}
    >
      {children}
    </SettingsRow>
  );
}
