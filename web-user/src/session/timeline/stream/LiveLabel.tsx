import { useState } from 'react';
import { classNames, Pixels, Shimmer } from '#kit/ui/index.ts';
import './stream.css';

/**
 * One line that says what the agent does at this moment. It may change several times a second, so it
 * isn't read out: `RunStatus` tells by ear how the run stands.
 */
export function LiveLabel({ label }: { label: string }) {
  return (
    <div className="ar-live" role="status" aria-live="off">
      <span className="ar-ico">
        <Pixels />
      </span>
      <LiveText label={label} />
    </div>
  );
}

/** A text that shimmers. Another one comes in from below; one that only grows stays where it is. */
export function LiveText({ label }: { label: string }) {
  const [shown, setShown] = useState({ label, change: 0 });
  if (label !== shown.label) {
    const hasGrown = label.startsWith(shown.label);
    setShown({ label, change: shown.change + (hasGrown ? 0 : 1) });
  }

  return (
    <span
      key={shown.change}
      className={classNames('ar-lb', 'qd-shim', shown.change > 0 && 'ar-sw')}
    >
      <Shimmer text={label} />
    </span>
  );
}
