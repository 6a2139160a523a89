import type { TextPair } from '@qd/core/text.ts';
import { uiErrorText } from '#app/services/errorText.ts';
import { useT } from '#kit/text/useT.ts';
import { ErrorBanner } from '#kit/ui/index.ts';

export interface RowErrorProps {
  /** Nothing is drawn without one. */
  error: unknown;
  /** Has a place for the `error`. */
  text: TextPair;
  onRetry?: () => Promise<void>;
}

/** Tells below a row of settings what went wrong with it. */
export function RowError({ error, text, onRetry }: RowErrorProps) {
  const t = useT();
  if (error === undefined) return null;
  return (
    <div className="sp-rowerror">
      <ErrorBanner
        error={error}
        format={(failure) => t(text, { error: uiErrorText(failure) })}
        onRetry={onRetry && (() => void onRetry())}
      />
    </div>
  );
}
