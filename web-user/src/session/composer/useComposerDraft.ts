import type { PlatformStorage } from '@qd/core/platform/storage.ts';
import { useEffect, useMemo, useRef, useState, useSyncExternalStore } from 'react';
import { createComposerDraft, type ComposerDraft } from './composerDraft.ts';
import type { ComposerMemory } from './composerMemory.ts';

export interface UseComposerDraftOptions {
  storage?: PlatformStorage;
  draftKey?: string;
  sessionId?: string;
  initialText?: string;
  memory?: ComposerMemory;
  clearTick?: unknown;
  /** Whether the chat has a message of this text at its end. Given once that is known. */
  hasArrived?: (text: string) => boolean;
}

/** The composer's text. Another key brings another text. */
export function useComposerDraft({
  storage,
  sessionId,
  draftKey: key = sessionId,
  memory,
  initialText = storage && key ? undefined : memory?.text,
  clearTick,
  hasArrived,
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
  useEffect(
    () =>
      draft.subscribe(({ text: typed }) => {
        if (memory) memory.text = typed;
      }),
    [draft, memory],
  );

  useEffect(() => {
    if (hasArrived) draft.dropArrived(hasArrived);
  }, [draft, hasArrived]);

  const lastTick = useRef(clearTick);
  useEffect(() => {
    if (lastTick.current === clearTick) return;
    lastTick.current = clearTick;
    draft.clear();
  }, [draft, clearTick]);

  const text = useSyncExternalStore(draft.subscribe, () => draft.getState().text);
  return { draft, text };
}
