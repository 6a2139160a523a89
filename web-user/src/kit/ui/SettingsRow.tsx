/*
 * Lays out a settings page: a heading for a group of rows, the rows themselves, and a row to show
 * while something loads. `SettingsRow` puts its picture and words first and its actions last, tied
 * to the row's title by an id. `LoadingRow` has the look of a row but is built on `Status`, so
 * that it is also announced to those who can't see it.
 */
import type { TextPair } from '@qd/core/text.ts';
import { useId, type ReactNode } from 'react';
import { useT } from '../text/useT.ts';
import { ButtonsOf } from './ButtonsOf.tsx';
import { classNames } from './classNames.ts';
import { Icon } from './icons/Icon.tsx';
import './SettingsRow.css';
import { Status } from './Status.tsx';

const rowTexts = {
  reading: { zh: '正在读取…', en: 'Loading…' },
} satisfies Record<string, TextPair>;

export interface SettingsSectionProps {
  title: ReactNode;
  /** An `InfoTip` about the group. */
  info?: ReactNode;
  hint?: ReactNode;
  actions?: ReactNode;
}

/** The title above a group of rows. */
export function SettingsSection({ title, info, hint, actions }: SettingsSectionProps) {
  return (
    <div className="s-sec">
      <h2>{title}</h2>
      {info}
      {hint && <small>{hint}</small>}
      <span className="sp" />
      {actions}
    </div>
  );
}

export interface SettingsRowProps {
  title: ReactNode;
  sub?: ReactNode;
  icon?: ReactNode;
  logo?: ReactNode;
  /** The actions get a line of their own. */
  wide?: boolean;
  testId?: string;
  className?: string;
  /** The row's actions. */
  children?: ReactNode;
}

export function SettingsRow({
  title,
  sub,
  icon,
  logo,
  wide,
  testId,
  className,
  children,
}: SettingsRowProps) {
  // Made anew for each row, so that many rows on a page keep distinct ids. It links `ButtonsOf` to
  // the title, and without children that wrapper isn't drawn at all.
  const titleId = useId();
  return (
    <div className={classNames('srow', wide && 'srow--wide', className)} data-testid={testId}>
      {logo}
      {icon && (
        <span className="ic" aria-hidden>
          {icon}
        </span>
      )}
      <span className="tx">
        <b id={titleId}>{title}</b>
        {sub && <small>{sub}</small>}
      </span>
      {children && (
        <ButtonsOf id={titleId}>
          <span className="row-acts">{children}</span>
        </ButtonsOf>
      )}
    </div>
  );
}

export interface LoadingRowProps {
  label?: ReactNode;
  /** Stands alone, on a card of its own. */
  card?: boolean;
}

export function LoadingRow({ label, card }: LoadingRowProps) {
  const t = useT();
  // `isLoading` makes `Status` wait a second before it speaks, so a row that goes sooner is never
  // read out. Only a null or undefined label falls back to the common words.
  const row = (
    <Status as="div" isLoading className="srow rz-1l sp-loadrow">
      <Icon name="spin" className="sy-spin" />
      <span className="rz-meta2">{label ?? t(rowTexts.reading)}</span>
    </Status>
  );
  return card ? <div className="sgroup">{row}</div> : row;
}
