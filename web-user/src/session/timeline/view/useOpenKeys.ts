import { useMemo, useState } from 'react';
import type { OpenKeys } from '../rows/rowContexts.ts';

/** Rows that the user has opened in some way. The same value as long as they are the same. */
export function useOpenKeys(): OpenKeys {
  const [keys, setKeys] = useState<readonly string[]>([]);
  return useMemo(
    () => ({
      keys,
      set(rowKey, open) {
        setKeys((current) => {
          if (current.includes(rowKey) === open) return current;
          return open ? [...current, rowKey] : current.filter((key) => key !== rowKey);
        });
      },
    }),
    [keys],
  );
}
