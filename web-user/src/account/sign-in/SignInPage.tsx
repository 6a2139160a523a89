import { useEffect, useState } from 'react';
import { usePlatform } from '#app/platform/PlatformProvider.tsx';
import { webSiteConfig } from '#kit/text/brand.ts';
import { readLoginError, stripLoginError } from './loginError.ts';
import { SignInView, type SignInStart } from './SignInView.tsx';

const { login } = webSiteConfig();

/** The browser version's way in: the service signs in on a page of its own and leads back here. */
export function SignInPage() {
  const { auth } = usePlatform();
  const [loginError] = useState(readLoginError);
  const [start, setStart] = useState<SignInStart>({ state: 'idle' });

  useEffect(stripLoginError, []);
  useEffect(() => {
    // Back from the service's page, the browser shows this one as it was left.
    const restore = (event: PageTransitionEvent) => {
      if (event.persisted) setStart({ state: 'idle' });
    };
    window.addEventListener('pageshow', restore);
    return () => window.removeEventListener('pageshow', restore);
  }, []);

  function signIn(): void {
    setStart({ state: 'busy' });
    try {
      auth.signIn();
    } catch (error) {
      setStart({ state: 'failed', error });
    }
  }

  return (
    <SignInView provider={login.provider} loginError={loginError} start={start} onSignIn={signIn} />
  );
}
