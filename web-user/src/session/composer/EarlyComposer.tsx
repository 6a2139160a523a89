import { useEffect, useRef } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { isComposing } from '#kit/text/composing.ts';
import { useT } from '#kit/text/useT.ts';
import { isFocusLost, isWideLayout } from '#kit/ui/index.ts';
import { composerTexts } from './composerTexts.ts';
import { appendToDraft } from './liveComposers.ts';

/** Takes what is written to a chat while its page loads, and hands it to the composer there. */
export function EarlyComposer({ sessionId }: { sessionId: string }) {
  const t = useT();
  const { storage } = useAppServices().platform;
  const field = useRef<HTMLTextAreaElement>(null);
  useEffect(() => {
    const element = field.current!;
    if (isWideLayout() && isFocusLost()) element.focus();
    return () => {
      // By then the page's own composer is there.
      queueMicrotask(() => void appendToDraft(storage, sessionId, element.value));
    };
  }, [storage, sessionId]);
  return (
    <div className="cp cp-early">
      <textarea
        ref={field}
        rows={1}
        placeholder=" "
        aria-label={t(composerTexts.message)}
        onKeyDown={(event) => {
          // It is meant to send, which nobody can yet. A line break would stay in the text.
          const isSend =
            event.key === 'Enter' && !event.shiftKey && !isComposing(event.nativeEvent);
          if (isSend) event.preventDefault();
        }}
      />
    </div>
  );
}
