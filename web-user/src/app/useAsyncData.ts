import {
  useCallback,
  useEffect,
  useMemo,
  useRef,
  useState,
  type DependencyList,
  type Dispatch,
  type SetStateAction,
} from 'react';
import { useLatest } from '#kit/ui/index.ts';

export interface AsyncData<Data> {
  data: Data | undefined;
  /** Why the latest load failed. The data of an earlier one stays. */
  error: unknown;
  loading: boolean;
  /** Loads again. Settles when that has ended, however it went. */
  reload: () => Promise<void>;
  /** For a change whose outcome is known. What loads meanwhile is asked again: it may lack the change. */
  setData: Dispatch<SetStateAction<Data | undefined>>;
}

/** Loads when the view appears and whenever `deps` change. Only the latest load counts. */
export function useAsyncData<Data>(
  load: () => Promise<Data>,
  deps: DependencyList,
): AsyncData<Data> {
  const [data, setHeld] = useState<Data>();
  const [error, setError] = useState<unknown>();
  const [loading, setLoading] = useState(true);
  const latestLoad = useLatest(load);
  const loadCount = useRef(0);
  const changeCount = useRef(0);

  const reload = useCallback(async () => {
    loadCount.current += 1;
    const ticket = loadCount.current;
    const isLatest = () => ticket === loadCount.current;
    setLoading(true);
    try {
      let loaded: Data;
      let changesBefore: number;
      do {
        changesBefore = changeCount.current;
        loaded = await latestLoad.current();
        if (!isLatest()) return;
      } while (changesBefore !== changeCount.current);
      setHeld(loaded);
      setError(undefined);
    } catch (failure) {
      if (isLatest()) setError(failure);
    } finally {
      if (isLatest()) setLoading(false);
    }
  }, [latestLoad]);

  const setData = useCallback<typeof setHeld>((change) => {
    changeCount.current += 1;
    setHeld(change);
  }, []);

  useEffect(() => {
    // oxlint-disable-next-line react/set-state-in-effect -- the load that begins here shows at once
    void reload();
    return () => {
      loadCount.current += 1;
    };
    // oxlint-disable-next-line react/exhaustive-deps -- the caller knows what its load depends on
  }, deps);

  return useMemo(
    () => ({ data, error, loading, reload, setData }),
    [data, error, loading, reload, setData],
  );
}
