import './Ring.css';

/** Turns in place of the icon of what is going on. */
export function Ring() {
  return <i className="cx-ring" aria-hidden />;
}
