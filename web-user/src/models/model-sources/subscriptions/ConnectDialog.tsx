/*
 * Draws the dialog for signing in to a subscription, either for a new account or to renew one. The
 * session from `useSubscriptionLogin` owns the login and the requests; the dialog reduces that
 * state to one `Step`, and the step decides the body and the buttons. Closing goes through the
 * session too, not straight to `onClose`. The only state kept here is whether the user has agreed
 * to the terms.
 */
import type { SubscriptionAccount } from '@qd/contracts/models.ts';
import type { SubscriptionLogin } from '@qd/contracts/modelSources.ts';
import { isApiErrorCode } from '@qd/core/api/errors.ts';
import { useState } from 'react';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT, type Translate } from '#kit/text/useT.ts';
import { Banner, Button, Dialog, errorMessage, LoadingIndicator } from '#kit/ui/index.ts';
import { providerName, subscriptionName } from '#models/model-choice/index.ts';
import { accountLabel, modelAccountErrorText } from '../providers/index.ts';
import { isLoginFinished, isOtherLogin, type LoginState, type LoginTarget } from './loginFlow.ts';
import { LoginSteps } from './LoginSteps.tsx';
import { SubscriptionIcon } from './SubscriptionIcon.tsx';
import type { HarnessOfProvider } from './subscriptionProviders.ts';
import './subscriptions.css';
import { subscriptionTexts as texts } from './subscriptionTexts.ts';
import { useDialogSteps } from './useDialogSteps.ts';
import { useSubscriptionLogin } from './useSubscriptionLogin.ts';

export interface ConnectDialogProps {
  provider: string;
  harnessOf: HarnessOfProvider;
  /** To be signed in to again. Without it a new account is added. */
  account?: SubscriptionAccount;
  /** Of the new account. */
  name?: string;
  /** What the new account is to do background work with. */
  assistant?: string | undefined;
  onClose: () => void;
  onDone: (login: SubscriptionLogin) => void;
}

/** Signs in to a subscription on the cloud server, and follows that to its end. */
export function ConnectDialog(props: ConnectDialogProps) {
  const { provider, harnessOf, account, name = '', assistant, onClose, onDone } = props;
  const t = useT();
  // An existing account is identified by its id, and the `name` prop is then ignored. A new one
  // carries its name, which is empty if none was given.
  const target: LoginTarget = account
    ? { provider, accountId: account.account_id }
    : { provider, name };
  const session = useSubscriptionLogin({ target, assistant, onClose, onDone });
  const { login, isStarting, startError } = session;
  // Renewing shows no terms, so agreement has to start as true; otherwise the primary button would
  // stay disabled with no checkbox to enable it.
  const [hasAgreed, setHasAgreed] = useState(account !== undefined);

  const brand = providerName(provider);
  // The session may hold a login that was begun for something else. It is shown with a warning,
  // and its name goes into the title before the requested one, so that the user sees which login
  // they are continuing.
  const other = login && isOtherLogin(login, target) ? login : undefined;
  const harness = harnessOf(provider);
  // Everything below depends on this one value, so a new login status needs a place in `stepOf`
  // before it can show anything.
  const step = stepOf(session);
  const body = useDialogSteps(step, step === 'starting' || step === 'finishing');
  // Only ChatGPT gets the device code view and the button that switches to it. For another
  // provider this stays false, even if its login carries a user code.
  const isByDevice = provider === 'chatgpt' && usesDeviceCode(session);
  const start = () => void session.start();

  return (
    <Dialog
      title={
        account
          ? t(texts.reconnectTitle, { name: brand })
          : t(texts.connectTitle, { name: other?.name || name || brand })
      }
      desc={harness ? t(texts.connectDescHarness, { harness }) : t(texts.connectDesc)}
      width={480}
      closable
      onClose={session.close}
      footer={
        <>
          {provider === 'chatgpt' && !isByDevice && (step === 'waiting' || step === 'ended') && (
            <Button
              variant="ghost"
              disabled={isStarting}
              onClick={() => void session.switchToDeviceCode()}
            >
              {t(texts.useDeviceCode)}
            </Button>
          )}
          <span className="sp" />
          <Button disabled={step === 'before' && isStarting} onClick={session.close}>
            {t(step === 'ended' ? commonWords.close : commonWords.cancel)}
          </Button>
          {step === 'before' && (
            <Button variant="primary" busy={isStarting} disabled={!hasAgreed} onClick={start}>
              {account ? t(texts.authorizeWith, { name: brand }) : t(commonWords.continue)}
            </Button>
          )}
          {step === 'ended' && (
            <Button variant="primary" busy={isStarting} onClick={start}>
              {t(commonWords.retry)}
            </Button>
          )}
        </>
      }
    >
      <div ref={body} className="sub-bd">
        {other && (
          <Banner tone="warning">
            {other.name
              ? t(texts.otherLoginNamed, { provider: brand, name: other.name })
              : t(texts.otherLogin, { provider: brand })}
          </Banner>
        )}
        {step === 'before' && account && <AccountToRenew account={account} />}
        {step === 'before' && !account && <Terms hasAgreed={hasAgreed} onAgree={setHasAgreed} />}
        {step === 'starting' && <LoadingIndicator label={t(texts.preparing)} fill />}
        {step === 'waiting' && login && (
          <LoginSteps
            provider={provider}
            login={login}
            isByDevice={isByDevice}
            isSubmitting={session.isSubmitting}
            submitError={session.submitError}
            onSubmit={(text) => void session.submit(text)}
          />
        )}
        {step === 'finishing' && <LoadingIndicator label={t(texts.finishing)} fill />}
        {step === 'ended' && login && <Banner tone="danger">{endText(login, t)}</Banner>}
        {startError !== undefined && <Banner tone="danger">{startErrorText(startError, t)}</Banner>}
      </div>
    </Dialog>
  );
}

/**
 * `unknown` stands for a status that this client has no view for: the body shows no step, but the
 * cancel button remains, so the user can still leave.
 */
type Step = 'before' | 'starting' | 'waiting' | 'finishing' | 'ended' | 'unknown';

/**
 * The order of the checks matters, because the first match wins. Without a login the step stays
 * `before` while an ordinary start is under way, and the primary button shows that it is busy.
 * Only a start by device code shows `starting` at once.
 */
function stepOf({ login, isStarting, method }: LoginState): Step {
  // One way of signing in makes room for another.
  if (!login) return isStarting && method === 'device_code' ? 'starting' : 'before';
  // Success has to be tested before `isLoginFinished`, so that it appears as `finishing` and never
  // as an ended login with an error banner and a retry button.
  if (login.status === 'succeeded' || login.status === 'exchanging') return 'finishing';
  // What is left here has finished without success, for example `cancelled`.
  if (isLoginFinished(login)) return 'ended';
  if (login.status === 'starting') return 'starting';
  return login.status === 'awaiting_user' || login.status === 'awaiting_code'
    ? 'waiting'
    : 'unknown';
}

/**
 * Before there is a login, the method chosen in this dialog decides. Afterwards the login itself
 * does, since it may have been started in another way.
 */
function usesDeviceCode({ login, method }: LoginState): boolean {
  if (!login) return method === 'device_code';
  // A login that does not name its method is judged by whether it has a user code.
  return login.method ? login.method === 'device_code' : Boolean(login.user_code);
}

/**
 * Goes from the most specific text to the most general: the server that is not running, then
 * refusals with a known reason, then whatever the error itself says. `modelAccountErrorText` gives
 * null for a reason it does not know, which is what `??` relies on.
 */
function startErrorText(error: unknown, t: Translate): string {
  if (isApiErrorCode(error, 'ENV_NOT_READY')) return t(texts.serverNotRunning);
  return modelAccountErrorText(error, t) ?? errorMessage(error);
}

/**
 * A cancelled login gets its own text even if it also carries an error.
 */
function endText({ status, error }: SubscriptionLogin, t: Translate): string {
  if (status === 'cancelled') return t(texts.loginCancelled);
  // `||` rather than `??`, so that an empty error gets the general text too instead of leaving the
  // banner blank.
  return error || t(texts.loginIncomplete);
}

/**
 * Takes the place of the terms when an account is renewed, and shows which account the sign-in is
 * for.
 */
function AccountToRenew({ account }: { account: SubscriptionAccount }) {
  const t = useT();
  return (
    <>
      <div className="qd-card is-on">
        <SubscriptionIcon provider={account.provider} />
        <span>
          {subscriptionName(account)}
          <small>{accountLabel(account)}</small>
        </span>
      </div>
      <p className="sub-note">{t(texts.reconnectNote)}</p>
    </>
  );
}

interface TermsProps {
  hasAgreed: boolean;
  onAgree: (hasAgreed: boolean) => void;
}

/**
 * Holds no state itself. The dialog keeps the agreement, because its footer needs it to enable the
 * button and because this part is removed once the step is no longer `before`.
 */
function Terms({ hasAgreed, onAgree }: TermsProps) {
  const t = useT();
  return (
    <>
      <p>{t(texts.terms)}</p>
      <label className="sub-agree">
        <input
          type="checkbox"
          checked={hasAgreed}
          onChange={({ target }) => onAgree(target.checked)}
        />
        {t(texts.agree)}
      </label>
    </>
  );
}
