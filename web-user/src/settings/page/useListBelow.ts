import { useEffect, useRef } from 'react';
import { useLocation, useNavigate } from 'react-router';
import { isRecord } from '@qd/core/json.ts';

/** Marks a step of the history that has the list below it, so that Back leads there. */
export const LIST_BELOW = { stHome: true };

/**
 * On a phone a pane lies over the list. A link that leads straight into a pane gets the list below it.
 * Returns the way back to the list.
 */
export function useListBelow(isNarrow: boolean, tab: string | undefined): () => void {
  const navigate = useNavigate();
  const { key, search, state } = useLocation();
  const hasList = isRecord(state) && state.stHome === true;

  const handledKey = useRef<string>(undefined);
  const lastTab = useRef<string>(undefined);
  useEffect(() => {
    // A step within a pane has the pane below it.
    const isWithinPane = lastTab.current === tab;
    lastTab.current = tab;
    if (!isNarrow || tab === undefined || hasList || handledKey.current === key) return;
    // Development runs each effect twice, which must not put two lists there.
    handledKey.current = key;
    if (!isWithinPane) void navigate('/settings', { replace: true });
    void navigate(`/settings/${encodeURIComponent(tab)}${search}`, {
      state: LIST_BELOW,
      replace: isWithinPane,
    });
  }, [isNarrow, tab, hasList, key, search, navigate]);

  return () => {
    if (hasList) void navigate(-1);
    else void navigate('/settings', { replace: true });
  };
}
