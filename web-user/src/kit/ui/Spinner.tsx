import './Spinner.css';

export interface SpinnerProps {
  /** In pixels. */
  size?: number;
  /** Says what is going on; without it the spinner is decoration. */
  label?: string;
}

export function Spinner({ size = 16, label }: SpinnerProps) {
  return (
    <span
      className="qd-spinner"
      style={{ width: size, height: size }}
      role={label ? 'status' : undefined}
      aria-label={label}
      aria-hidden={label ? undefined : true}
    />
  );
}
