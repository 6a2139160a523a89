import './Spinner.css';
import { Status } from './Status.tsx';

export interface SpinnerProps {
  /** In pixels. */
  size?: number;
  /** Says what is going on; without it the spinner is decoration. */
  label?: string;
}

export function Spinner({ size = 16, label }: SpinnerProps) {
  const look = { className: 'qd-spinner', style: { width: size, height: size } };
  return label ? (
    <Status {...look} as="span" isLoading aria-label={label} />
  ) : (
    <span {...look} aria-hidden />
  );
}
