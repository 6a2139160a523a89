import type { PlatformStorage } from '@qd/core/platform/storage.ts';
import { useEffect, useMemo, useRef, useState, useSyncExternalStore } from 'react';
import { createComposerDraft, type ComposerDraft } from './composerDraft.ts';

export interface UseComposerDraftOptions {
  storage?: PlatformStorage;
  draftKey?: string;
  sessionId?: string;
  initialText?: string;
  clearTick?: unknown;
}

/** The composer's text. Another key brings another text. */
export function useComposerDraft({
  storage,
  sessionId,
  draftKey: key = sessionId,
  initialText,
  clearTick,
}: UseComposerDraftOptions): { draft: ComposerDraft; text: string } {
  // It belongs to the composer as it first appears.
  const [first] = useState({ key, initialText });
  const draft = useMemo(
    () =>
      createComposerDraft({
        storage,
        key,
        initialText: key === first.key ? first.initialText : undefined,
      }),
    [storage, key, first],
  );
  useEffect(() => draft.open(), [draft]);

  const lastTick = useRef(clearTick);
  useEffect(() => {
    if (lastTick.current === clearTick) return;
    lastTick.current = clearTick;
    draft.clear();
  }, [draft, clearTick]);

  const text = useSyncExternalStore(draft.subscribe, () => draft.getState().text);
  return { draft, text };
}
