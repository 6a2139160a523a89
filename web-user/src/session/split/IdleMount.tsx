import type { TextPair } from '@qd/core/text.ts';
import { useEffect, useState, type ReactNode } from 'react';
import { useT } from '#kit/text/useT.ts';
import { Status } from '#kit/ui/index.ts';

const loading: TextPair = { zh: '正在载入', en: 'Loading' };

export interface IdleMountProps {
  /** Doesn't wait. */
  now?: boolean;
  /** In milliseconds; then it comes however busy the browser is. */
  timeout?: number;
  children: ReactNode;
}

/** Draws its children when the browser has nothing better to do. Once drawn they stay. */
export function IdleMount({ now = false, timeout = 400, children }: IdleMountProps) {
  const t = useT();
  const [isMounted, setIsMounted] = useState(now);
  if (now && !isMounted) setIsMounted(true);

  useEffect(() => {
    if (isMounted) return undefined;
    const mount = () => setIsMounted(true);
    if (typeof requestIdleCallback === 'undefined') {
      const timer = setTimeout(mount);
      return () => clearTimeout(timer);
    }
    const request = requestIdleCallback(mount, { timeout });
    return () => cancelIdleCallback(request);
  }, [isMounted, timeout]);

  if (isMounted) return children;
  return (
    <Status as="div" isLoading className="pg-wait" aria-busy aria-label={t(loading)}>
      <i />
      <i />
      <i />
    </Status>
  );
}
