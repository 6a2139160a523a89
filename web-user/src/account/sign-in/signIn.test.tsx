import { fireEvent, render, screen } from '@testing-library/react';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { PlatformProvider } from '#app/platform/PlatformProvider.tsx';
import { fakePlatform } from '#testing/fakePlatform.ts';
import { initI18n } from '#kit/text/language.ts';
import { readLoginError, stripLoginError } from './loginError.ts';
import { SignInPage } from './SignInPage.tsx';
import { SignInView } from './SignInView.tsx';

const goTo = (address: string) => history.replaceState({ usr: 1 }, '', address);
const alerts = () => screen.queryAllByRole('alert').map((alert) => alert.textContent);

beforeEach(() => {
  initI18n({ initial: 'en' });
  const address = location.href;
  return () => goTo(address);
});

describe('stripLoginError', () => {
  it.each([
    ['/login?login_error=access_denied&x=1#/', '/?x=1#/'],
    ['/app/login/?login_error=#/s?seq=1', '/app/#/s?seq=1'],
    ['/login?x=1', '/login?x=1'],
  ])('turns %s into %s in place', (address, stripped) => {
    goTo(address);
    const entryCount = history.length;
    stripLoginError();
    expect(location.href).toBe(location.origin + stripped);
    expect([history.length, history.state]).toEqual([entryCount, { usr: 1 }]);
  });
});

describe('the sign-in page', () => {
  function openPage(signIn: () => void) {
    const platform = fakePlatform();
    render(
      <PlatformProvider platform={{ ...platform, auth: { ...platform.auth, signIn } }}>
        <SignInPage />
      </PlatformProvider>,
    );
  }

  it('takes over the focus of what the user has signed out with', () => {
    openPage(vi.fn());
    expect(document.activeElement).toBe(screen.getByRole('main'));
  });

  it('says why the last sign-in failed, and this one, too', () => {
    goTo('/?login_error=expired#/login');
    openPage(
      vi.fn(() => {
        throw new Error('blocked');
      }),
    );
    expect(readLoginError()).toBeNull();
    const expired = 'This sign-in request expired after 10 minutes. Please sign in again.';
    expect(alerts()).toEqual([expired]);

    const button = screen.getByRole<HTMLButtonElement>('button', {
      name: 'Continue with Tolvenar',
    });
    fireEvent.click(button);
    expect(alerts()).toEqual([expired, 'Sign-in failed: blocked']);
    expect(button.disabled).toBe(false);
  });

  it('can be used again after a return with Back', () => {
    const signIn = vi.fn();
    openPage(signIn);
    const button = screen.getByRole<HTMLButtonElement>('button', {
      name: 'Continue with Tolvenar',
    });
    fireEvent.click(button);
    expect(signIn).toHaveBeenCalledOnce();
    expect([button.textContent, button.disabled]).toEqual(['Redirecting to Tolvenar…', true]);

    fireEvent(window, new PageTransitionEvent('pageshow', { persisted: true }));
    expect([button.textContent, button.disabled]).toEqual(['Continue with Tolvenar', false]);
  });
});

it('names Google where the accounts are Google’s', () => {
  render(
    <SignInView
      provider="google"
      loginError="account_disabled"
      start={{ state: 'busy' }}
      onSignIn={vi.fn()}
    />,
  );
  screen.getByRole('button', { name: 'Redirecting to Google…' });
  expect(alerts()).toEqual(['This Google account has been disabled. Please contact support.']);
});
