import { useState, type ReactNode } from 'react';
import { AnyText } from '#kit/ui/index.ts';
import './requests.css';

/** What the user is asked, often in the agent's own words. */
export function QuestionText({ children }: { children: string }) {
  return (
    <p className="ask-q">
      <AnyText>{children}</AnyText>
    </p>
  );
}

/** What would be done, word for word. It is never shortened: the user allows all of it. */
export function CommandText({ children }: { children: string }) {
  const lines = children.split('\n');
  // Many empty lines would push the end of a command out of view.
  const isShown = (line: string, index: number) =>
    line.trim() !== '' || lines[index - 1]?.trim() !== '';
  return (
    <div className="ask-cmd">
      <AnyText>{lines.filter(isShown).join('\n')}</AnyText>
    </div>
  );
}

/** Whoever comes back to it has heard of it. */
export function CardError({ children }: { children: ReactNode }) {
  const [known, setKnown] = useState(children);
  if (known && !children) setKnown(undefined);
  return children ? (
    <p className="ask-err" role={known ? undefined : 'alert'}>
      {children}
    </p>
  ) : null;
}
