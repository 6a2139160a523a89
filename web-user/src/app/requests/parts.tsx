import type { ReactNode } from 'react';
import './requests.css';

/** What would be done, word for word. It is never shortened: the user allows all of it. */
export function CommandText({ children }: { children: string }) {
  return <div className="ask-cmd">{children}</div>;
}

export function CardError({ children }: { children: ReactNode }) {
  return children ? (
    <p className="ask-err" role="alert">
      {children}
    </p>
  ) : null;
}
