import {
  useCallback,
  useEffect,
  useLayoutEffect,
  useMemo,
  useState,
  type DependencyList,
  type Dispatch,
  type SetStateAction,
} from 'react';
import { sameElements } from '@qd/core/deepEqual.ts';
import { useLatest } from '#kit/ui/index.ts';
import { createReader } from './services/reader.ts';

export interface AsyncData<Data> {
  data: Data | undefined;
  /** The answer to what was asked for before, until there is one to this. Never show it as this one. */
  old?: Data | undefined;
  /** Why the latest load failed. The data of an earlier one stays. */
  error: unknown;
  /** Not while something that has failed is tried again by itself. */
  loading: boolean;
  /** Loads again. Settles when that has ended, however it went. */
  reload: () => Promise<void>;
  /** For a change whose outcome is known. What loads meanwhile is asked again: it may lack the change. */
  setData: Dispatch<SetStateAction<Data | undefined>>;
}

interface Held<Data> extends Pick<AsyncData<Data>, 'data' | 'old' | 'error' | 'loading'> {
  asked: DependencyList;
}

/**
 * Loads when the view appears, and again after a failure that may pass. Only the latest load counts.
 *
 * `asked` is what the load asks for: with something else there, nothing of what came before shows.
 * `changes` may have changed the answer: the next one takes the place of the last.
 */
export function useAsyncData<Data>(
  load: () => Promise<Data>,
  asked: DependencyList,
  changes: DependencyList = [],
): AsyncData<Data> {
  const latest = useLatest({ asked, load });
  const [held, setHeld] = useState<Held<Data>>(() => nothingYet(asked));

  const change = useCallback(
    (partOf: (held: Held<Data>) => Partial<Held<Data>>) => {
      const { asked: now } = latest.current;
      setHeld((before) => {
        const own = heldFor(now, before);
        return { ...own, ...partOf(own) };
      });
    },
    [latest],
  );
  const [reader] = useState(() =>
    createReader({
      read: () => latest.current.load(),
      take: (data) => change(() => ({ data, old: undefined, error: undefined, loading: false })),
      fail: (error) => change(() => ({ old: undefined, error, loading: false })),
    }),
  );
  const reload = useCallback(() => {
    change(() => ({ loading: true }));
    return reader.read();
  }, [change, reader]);
  const setData = useCallback<AsyncData<Data>['setData']>(
    (next) => {
      reader.outdate();
      change(({ data }) => ({ data: next instanceof Function ? next(data) : next }));
    },
    [change, reader],
  );

  // At once, or an answer that comes before the next load begins would pass for one to that.
  // oxlint-disable-next-line react/exhaustive-deps -- the caller knows what its load asks for
  useLayoutEffect(() => reader.stop, [reader, ...asked]);
  useEffect(() => {
    // oxlint-disable-next-line react/set-state-in-effect -- the load that begins here shows at once
    void reload();
    // oxlint-disable-next-line react/exhaustive-deps -- the caller knows what changes the answer
  }, [...asked, ...changes]);

  const { data, old, error, loading } = heldFor(asked, held);
  return useMemo(
    () => ({ data, old, error, loading, reload, setData }),
    [data, old, error, loading, reload, setData],
  );
}

function nothingYet<Data>(asked: DependencyList, old?: Data): Held<Data> {
  return { asked, data: undefined, old, error: undefined, loading: true };
}

function heldFor<Data>(asked: DependencyList, held: Held<Data>): Held<Data> {
  return sameElements(held.asked, asked) ? held : nothingYet(asked, held.data ?? held.old);
}
