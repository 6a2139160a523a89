import { useMemo, useState } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import type { OpenKeys, SupersededLoader } from '../rows/rowContexts.ts';
import type { RowRendererMap } from '../rows/rowRenderer.ts';
import { loadSuperseded } from './loadSuperseded.ts';

/** Fetches what edits discarded, and keeps it for as long as the transcript is open. */
export function useSuperseded(
  sessionId: string,
  renderers: RowRendererMap,
  { keys, set }: OpenKeys,
): SupersededLoader {
  const { api } = useAppServices();
  const [cache] = useState<SupersededLoader['cache']>(() => new Map());
  return useMemo(
    () => ({
      load: (fromSeq, newSeq) => loadSuperseded(api, sessionId, fromSeq, newSeq),
      renderers,
      open: { isOpen: (rowKey) => keys.includes(rowKey), set },
      cache,
    }),
    [api, sessionId, renderers, keys, set, cache],
  );
}
