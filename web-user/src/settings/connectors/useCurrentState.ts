import { useCallback, useRef, useState } from 'react';

/**
 * A state that can be read at any time as it is now. Several answers may end one authorization, and
 * only the first of them may say so, also before the next render.
 */
export function useCurrentState<State>(initial: State) {
  const current = useRef(initial);
  const [state, setState] = useState(initial);
  const read = useCallback(() => current.current, []);
  const write = useCallback((next: State) => {
    current.current = next;
    setState(next);
  }, []);
  return [state, read, write] as const;
}
