import { useId, useRef, useState } from 'react';
import { isComposing } from '#kit/text/composing.ts';
import { useT } from '#kit/text/useT.ts';
import { Banner, Button, Field, SecretInput, type SecretField } from '#kit/ui/index.ts';
import { isCallbackUrl } from './callbackUrl.ts';
import { subscriptionTexts as texts } from './subscriptionTexts.ts';

export interface LoginPasteProps {
  /** What the provider's page ends with: an address that can't be opened, or a code. */
  kind: 'callback' | 'code';
  busy: boolean;
  /** Why the last one was refused. */
  error?: string | undefined;
  /** The field has let go of it. */
  onSubmit: (text: string) => void;
}

/** Takes what the user brings back from the provider's page. It is as good as a password. */
export function LoginPaste({ kind, busy, error, onSubmit }: LoginPasteProps) {
  const t = useT();
  const field = useRef<SecretField>(null);
  const noteId = useId();
  const [hasText, setHasText] = useState(false);
  const [isWrongUrl, setIsWrongUrl] = useState(false);
  const isCallback = kind === 'callback';
  const failure = isWrongUrl ? t(texts.invalidCallback) : error;

  function submit(): void {
    const text = field.current?.read().trim();
    if (!text || busy) return;
    const isWrong = isCallback && !isCallbackUrl(text);
    setIsWrongUrl(isWrong);
    if (isWrong) return;
    field.current?.take();
    // There it goes on if this one is refused.
    field.current?.focus();
    setHasText(false);
    onSubmit(text);
  }

  return (
    <>
      <p id={noteId}>{t(isCallback ? texts.pasteCallback : texts.pasteCode)}</p>
      <Field label={t(isCallback ? texts.callbackUrl : texts.authCode)}>
        <div className="sub-cv">
          <SecretInput
            ref={field}
            plain={isCallback}
            placeholder={isCallback ? 'http://localhost:1455/auth/callback?code=…' : undefined}
            aria-describedby={noteId}
            readOnly={busy}
            onChange={({ target }) => {
              setHasText(target.value.trim() !== '');
              setIsWrongUrl(false);
            }}
            onKeyDown={({ key, nativeEvent }) => {
              if (key === 'Enter' && !isComposing(nativeEvent)) submit();
            }}
          />
          <Button variant="primary" busy={busy} disabled={!hasText} onClick={submit}>
            {t(texts.submit)}
          </Button>
        </div>
      </Field>
      {failure && <Banner tone="danger">{failure}</Banner>}
    </>
  );
}
