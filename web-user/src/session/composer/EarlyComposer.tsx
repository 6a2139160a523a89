import { useEffect, useRef } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { readDraft } from '#app/drafts/index.ts';
import { isComposing } from '#kit/text/composing.ts';
import { useT } from '#kit/text/useT.ts';
import { isFocusLost, isWideLayout } from '#kit/ui/index.ts';
import { composerTexts } from './composerTexts.ts';
import { appendToDraft, findLiveComposer } from './liveComposers.ts';

/** Takes what is written to a chat while its page loads, and hands it to the composer there. */
export function EarlyComposer({ sessionId }: { sessionId: string }) {
  const t = useT();
  const { storage } = useAppServices().platform;
  const field = useRef<HTMLTextAreaElement>(null);
  const isSent = useRef(false);
  useEffect(() => {
    const element = field.current!;
    if (isWideLayout() && isFocusLost()) element.focus();
    // Nobody sends a text from before that they don't see here.
    let hasDraft = true;
    void readDraft(storage, sessionId).then(({ text }) => (hasDraft = text !== ''));
    return () => {
      // By then the page's own composer is there.
      queueMicrotask(() => {
        void appendToDraft(storage, sessionId, element.value);
        if (isSent.current && !hasDraft) findLiveComposer(sessionId)?.send();
      });
    };
  }, [storage, sessionId]);
  return (
    <div className="cp cp-early">
      <textarea
        ref={field}
        rows={1}
        placeholder=" "
        aria-label={t(composerTexts.message)}
        onChange={() => (isSent.current = false)}
        onKeyDown={(event) => {
          if (event.key !== 'Enter' || event.shiftKey || isComposing(event.nativeEvent)) return;
          event.preventDefault();
          isSent.current = true;
        }}
      />
    </div>
  );
}
