import { useEffect, useState } from 'react';
import { cssTimeVar } from './motion.ts';
import './shimmer.css';

/** Classes for words that shimmer while they load, and fade in once they are there. */
export function usePendingTransition(pending: boolean): string {
  const [phase, setPhase] = useState<'pending' | 'arriving' | 'still'>(
    pending ? 'pending' : 'still',
  );
  // Changed while drawing, so that no frame shows the new words without their fade.
  if (pending && phase !== 'pending') setPhase('pending');
  if (!pending && phase === 'pending') setPhase('arriving');

  useEffect(() => {
    if (phase !== 'arriving') return undefined;
    const timer = setTimeout(() => setPhase('still'), cssTimeVar('--tv-ar-title-in', 420));
    return () => clearTimeout(timer);
  }, [phase]);

  if (pending) return 'qd-shim qd-ct-pend';
  return phase === 'still' ? '' : 'qd-ct-in';
}
