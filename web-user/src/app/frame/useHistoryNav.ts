import { useState } from 'react';
import { NavigationType, useLocation, useNavigationType } from 'react-router';

/** Where the user stands among the pages visited, since the browser doesn't tell. */
export interface HistoryPosition {
  /** The router's keys of the entries. */
  readonly keys: readonly string[];
  /** The index of the current one. */
  readonly i: number;
}

/** Whether there is a page to go back or forward to. */
export function useHistoryNav(): { canBack: boolean; canForward: boolean } {
  const { key } = useLocation();
  const kind = useNavigationType();
  const [position, setPosition] = useState<HistoryPosition>({ keys: [key], i: 0 });

  const current = followNavigation(position, key, kind);
  if (current !== position) setPosition(current);
  return { canBack: current.i > 0, canForward: current.i < current.keys.length - 1 };
}

export function followNavigation(
  position: HistoryPosition,
  key: string,
  kind: NavigationType,
): HistoryPosition {
  const { keys, i } = position;
  if (keys[i] === key) return position;
  switch (kind) {
    case NavigationType.Push:
      // What lay ahead is gone, as in the browser.
      return { keys: [...keys.slice(0, i + 1), key], i: i + 1 };
    case NavigationType.Replace:
      return { keys: keys.with(i, key), i };
    case NavigationType.Pop: {
      const index = keys.indexOf(key);
      return index === -1 ? { keys: [key], i: 0 } : { keys, i: index };
    }
  }
}
