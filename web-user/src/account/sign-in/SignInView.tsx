import googleLogo from '@lobehub/icons-static-svg/icons/google-color.svg?inline';
import { useEffect, useRef } from 'react';
import { legalLinks } from '#app/pageLinks.ts';
import { webLoginErrorText } from '#app/platform/auth/webLogin.ts';
import { ExternalLink } from '#app/platform/ExternalLink.tsx';
import { uiErrorText } from '#app/services/errorText.ts';
import { BRAND_TEXT } from '#kit/text/brand.ts';
import { useT } from '#kit/text/useT.ts';
import { Banner, BrandMark, isFocusLost, lendFocus } from '#kit/ui/index.ts';
import './signIn.css';
import { googleSignInTexts, signInTexts } from './signInTexts.ts';

/** Whether the window is on its way to the service's sign-in. */
export type SignInStart = { state: 'idle' | 'busy' } | { state: 'failed'; error: unknown };

export interface SignInViewProps {
  /** Whose accounts they are. */
  provider?: string;
  /** The code with which the last sign-in came back, if it failed. */
  loginError: string | null;
  start: SignInStart;
  onSignIn: () => void;
}

export function SignInView({ provider, loginError, start, onSignIn }: SignInViewProps) {
  const t = useT();
  const isGoogle = provider === 'google';
  const { sso, ssoBusy } = isGoogle ? googleSignInTexts : signInTexts;
  const isBusy = start.state === 'busy';
  const links = legalLinks();

  const page = useRef<HTMLElement>(null);
  // What the user has signed out with is gone.
  useEffect(() => {
    if (page.current && isFocusLost()) lendFocus(page.current);
  }, []);

  return (
    <main ref={page} className="gate">
      <div className="gate-in">
        <BrandMark size={52} alt={BRAND_TEXT.title} />
        <h1 className="gate-h">{t(signInTexts.title)}</h1>
        {loginError && <Banner tone="danger">{t(webLoginErrorText(loginError, provider))}</Banner>}
        {start.state === 'failed' && (
          <Banner tone="danger">
            {t(signInTexts.failed, { reason: uiErrorText(start.error) })}
          </Banner>
        )}
        <button type="button" className="gate-soc" disabled={isBusy} onClick={onSignIn}>
          {isGoogle ? (
            <img src={googleLogo} width={18} height={18} alt="" />
          ) : (
            <BrandMark size={18} />
          )}
          {t(isBusy ? ssoBusy : sso)}
        </button>
        <p className="gate-legal">
          {t(signInTexts.legalPre)}
          <ExternalLink href={links.terms}>{t(signInTexts.terms)}</ExternalLink>
          {t(signInTexts.and)}
          <ExternalLink href={links.privacy}>{t(signInTexts.privacy)}</ExternalLink>
        </p>
      </div>
    </main>
  );
}
