import type { ReactNode } from 'react';
import { useT } from '#kit/text/useT.ts';
import { modelsTexts } from '../modelsTexts.ts';
import './byokSheet.css';

// What the sheets of all model sources have in common.

export interface ConnectionSummaryProps {
  /** Where models are reached, and how. */
  text: string;
  children?: ReactNode;
}

export function ConnectionSummary({ text, children }: ConnectionSummaryProps) {
  return (
    <div className="ks-sum">
      <span className="mono cut">{text}</span>
      {children}
    </div>
  );
}

export interface ModelsHeadProps {
  title: string;
  /** How loading them stands. */
  children: ReactNode;
}

export function ModelsHead({ title, children }: ModelsHeadProps) {
  return (
    <div className="ks-mh">
      <b>{title}</b>
      {children}
    </div>
  );
}

/** At the beginning of a sheet's foot. */
export function SelectedCount({ count }: { count: number }) {
  const t = useT();
  return (
    <span className="ks-n">
      {t(modelsTexts.selectedBefore)}
      <b>{count}</b>
      {t(modelsTexts.selectedAfter, { n: count })}
    </span>
  );
}
