import type { SubscriptionLogin } from '@qd/contracts/modelSources.ts';
import { isApiErrorCode, refusalReason } from '@qd/core/api/errors.ts';
import { localeOf } from '@qd/core/language.ts';
import { useLang, useT, type Translate } from '#kit/text/useT.ts';
import { errorMessage, formatDateTime } from '#kit/ui/index.ts';
import { CopyValueField } from './CopyValueField.tsx';
import { LoginPaste } from './LoginPaste.tsx';
import { subscriptionTexts as texts } from './subscriptionTexts.ts';

export interface LoginStepsProps {
  provider: string;
  login: SubscriptionLogin;
  /** ChatGPT alone offers another way than its usual one. */
  isByDevice: boolean;
  isSubmitting: boolean;
  submitError: unknown;
  onSubmit: (text: string) => void;
}

/** What the user does elsewhere while a sign-in waits, and what they bring back from there. */
export function LoginSteps(props: LoginStepsProps) {
  const { provider, login, isByDevice, isSubmitting, submitError, onSubmit } = props;
  const t = useT();
  const locale = localeOf(useLang());
  const { verification_url: url, user_code: code, expires_at: expiresAt, status } = login;
  const isPasted = status === 'awaiting_code' && !isByDevice;
  const notes = [
    isByDevice ? t(texts.deviceHint) : '',
    expiresAt ? t(texts.deadline, { time: formatDateTime(expiresAt, { locale }) }) : '',
    status === 'awaiting_user' && !isByDevice ? t(texts.backHere) : '',
  ].filter(Boolean);

  return (
    <>
      <p>{t(isByDevice || code ? texts.openDevice : texts.openBrowser)}</p>
      {url && <CopyValueField label={t(texts.authUrl)} value={url} href={url} />}
      {code && <CopyValueField label={t(texts.verifyCode)} value={code} big />}
      {notes.length > 0 && (
        <p className="sub-note">
          {notes.map((note) => (
            <span key={note}>{note}</span>
          ))}
        </p>
      )}
      {isPasted && (
        <LoginPaste
          kind={provider === 'chatgpt' ? 'callback' : 'code'}
          busy={isSubmitting}
          error={submitError ? submitErrorText(submitError, t) : login.error}
          onSubmit={onSubmit}
        />
      )}
    </>
  );
}

function submitErrorText(error: unknown, t: Translate): string {
  if (isApiErrorCode(error, 'CONFLICT')) return t(texts.loginChanged);
  if (refusalReason(error) === 'invalid_callback') return t(texts.invalidCallback);
  return errorMessage(error);
}
