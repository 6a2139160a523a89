import { BRAND } from '@qd/brand/brand.ts';
import type { DesktopBridge } from '@qd/core/ipc/calls.ts';
import type { SignInResult } from '@qd/core/ipc/records.ts';
import { languageFromSystem, localeOf } from '@qd/core/language.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import { formatMessage, type Language, type TextPair } from '@qd/core/text.ts';
import brandIcon from '../../../../../config/brands/tolvenar/assets/mark.svg?inline';
import { element } from '../element.ts';
import { createFocusGuard } from './focusGuard.ts';
import { loginTexts } from './loginTexts.ts';
import './login.css';

export interface LoginOptions {
  bridge: DesktopBridge;
  onSignedIn: () => void;
  /** Shown until the user does something. */
  notice?: string;
  lang?: Language;
  legalLinks?: { terms: string; privacy: string };
}

/**
 * Draws the sign-in gate. The host signs in through the system browser; the gate starts that, offers
 * to cancel it and tells how it went. Returns the gate's removal.
 */
export function renderLogin(
  root: Element,
  {
    bridge,
    onSignedIn,
    notice = '',
    lang = languageFromSystem(navigator.languages),
    legalLinks = BRAND.links,
  }: LoginOptions,
): () => void {
  const values = { product: BRAND.productName[lang] };
  const t = (text: TextPair) => formatMessage(text, lang, values);
  const guard = createFocusGuard();
  const gone = new AbortController();

  const status = element('p', { role: 'status' });
  const label = element('span', {});
  const signIn = element(
    'button',
    { type: 'button', className: 'gate-soc' },
    element('img', { src: brandIcon, width: 18, height: 18, alt: '' }),
    label,
  );
  const cancel = element(
    'button',
    { type: 'button', className: 'qd-btn qd-btn--secondary qd-btn--sm' },
    t(loginTexts.cancel),
  );

  function legalLink(text: TextPair, url: string): HTMLAnchorElement {
    const link = element('a', { href: url }, t(text));
    link.addEventListener('click', (event) => {
      event.preventDefault();
      // The host has refused it for a reason that its log names.
      bridge.invoke('shell:openExternal', { url }).catch(() => undefined);
    });
    return link;
  }

  function showIdle(message: string): void {
    status.textContent = message;
    label.textContent = t(loginTexts.sso);
    signIn.disabled = false;
    // Keeps its room, so that nothing moves when it appears.
    cancel.style.visibility = 'hidden';
  }

  function showBusy(): void {
    status.textContent = '';
    label.textContent = t(loginTexts.busy);
    signIn.disabled = true;
    cancel.style.visibility = '';
  }

  async function startSignIn(): Promise<void> {
    if (guard.stray()) return;
    showBusy();
    const result = await bridge
      .invoke('auth:startLogin', {})
      .catch((): SignInResult => ({ ok: false, reason: 'error', message: '' }));
    if (gone.signal.aborted) return;
    if (result.ok) return onSignedIn();
    showIdle(failureText(result, lang));
    // Neither button could keep the focus, and the next thing to do is to try again.
    signIn.focus();
  }

  signIn.addEventListener('click', () => void startSignIn());
  signIn.addEventListener('focus', () => {
    if (guard.stray()) signIn.blur();
  });
  cancel.addEventListener('click', () => {
    // The pending sign-in ends as cancelled.
    bridge.invoke('auth:cancelLogin').catch(() => undefined);
  });
  window.addEventListener('focus', guard.focused, { signal: gone.signal });
  if (document.hasFocus()) guard.focused();

  showIdle(notice);
  document.documentElement.lang = localeOf(lang);
  root.replaceChildren(
    element(
      'div',
      { className: 'gate' },
      element(
        'div',
        { className: 'gate-in gate-login' },
        element('img', { src: brandIcon, className: 'gate-mark', alt: values.product }),
        element('h1', { className: 'gate-h' }, t(loginTexts.title)),
        status,
        element('div', { className: 'gate-soc-list' }, signIn),
        cancel,
        element(
          'p',
          { className: 'gate-legal' },
          t(loginTexts.legal.before),
          legalLink(loginTexts.legal.terms, legalLinks.terms),
          t(loginTexts.legal.and),
          legalLink(loginTexts.legal.privacy, legalLinks.privacy),
        ),
      ),
    ),
  );

  return () => {
    gone.abort();
    root.replaceChildren();
  };
}

/** The host's own words say more than the reason. */
function failureText(result: Exclude<SignInResult, { ok: true }>, lang: Language): string {
  const message = 'message' in result ? result.message : '';
  return message || (lookUp(loginTexts.fail, result.reason)?.[lang] ?? '');
}
