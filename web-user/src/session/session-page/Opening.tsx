import { sessionViewTexts as texts } from '#app/sessions/index.ts';
import { useT } from '#kit/text/useT.ts';
import { LoadingIndicator, useDelayedFlag } from '#kit/ui/index.ts';
import './opening.css';

/** Fills the place of the chat until something is known of it. */
export function Opening({ isLoading }: { isLoading: boolean }) {
  const t = useT();
  const isSlow = useDelayedFlag(isLoading, 300);
  return (
    <div className="session-opening">
      {isSlow && <LoadingIndicator fill label={t(texts.opening)} />}
    </div>
  );
}
