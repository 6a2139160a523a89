import { useLayoutEffect, useRef, type RefObject } from 'react';

/** The value of the newest render, for listeners that are installed once. */
export function useLatest<Value>(value: Value): RefObject<Value> {
  const latest = useRef(value);
  useLayoutEffect(() => {
    latest.current = value;
  });
  return latest;
}
