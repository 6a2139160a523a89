import { useCallback, useEffect, useRef } from 'react';

/** Ends what a view has begun when the view goes. */
export function useLeaveSignal(): () => AbortSignal {
  const latest = useRef(new AbortController());
  useEffect(() => {
    const own = new AbortController();
    latest.current = own;
    return () => own.abort();
  }, []);
  return useCallback(() => latest.current.signal, []);
}
