import type { ReactNode } from 'react';
import './PageTitle.css';

export interface PageTitleProps {
  title: ReactNode;
  /** Stands beside the title, for instance an `InfoTip`. */
  info?: ReactNode;
  desc?: ReactNode;
  actions?: ReactNode;
}

export function PageTitle({ title, info, desc, actions }: PageTitleProps) {
  const heading = <h1>{title}</h1>;
  return (
    <header className="ph">
      <div className="ph-t">
        {info ? (
          <div className="ph-ttl">
            {heading}
            {info}
          </div>
        ) : (
          heading
        )}
        {desc && <p>{desc}</p>}
      </div>
      {actions && <div className="ph-act">{actions}</div>}
    </header>
  );
}
