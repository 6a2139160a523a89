import type { PlatformAuth } from '@qd/core/platform/auth.ts';
import type { TextPair } from '@qd/core/text.ts';
import { Fragment, useEffect, useState, type ReactNode } from 'react';
import { Navigate, useLocation } from 'react-router';
import { pageReloader } from '#app/late-parts/index.ts';
import { usePlatform } from '#app/platform/PlatformProvider.tsx';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Banner, Button, Spinner } from '#kit/ui/index.ts';
import { useSignedIn, useSignedInUserId } from '#app/useSignedIn.ts';

export const authGateTexts = {
  hostError: {
    zh: '未能从客户端取得登录状态，请在客户端重新登录',
    en: 'Couldn’t get your sign-in from the app. Sign in again in the app',
  },
  signingIn: { zh: '正在登录…', en: 'Signing in…' },
  retrying: {
    zh: '连接失败，请检查网络。正在自动重试…',
    en: 'Couldn’t connect. Check your network. Retrying automatically…',
  },
  checking: { zh: '正在检查登录状态…', en: 'Checking sign-in…' },
} satisfies Record<string, TextPair>;

/** Shows its children to a signed-in user, and to another user as if for the first time. */
export function AuthGate({ children }: { children: ReactNode }) {
  const { auth } = usePlatform();
  const isSignedIn = useSignedIn();
  const userId = useSignedInUserId();
  const { pathname, search } = useLocation();

  if (isSignedIn) return <Fragment key={userId}>{children}</Fragment>;
  if (auth.mode === 'token') return <HostSignIn auth={auth} />;
  return <Navigate to="/login" replace state={{ from: pathname + search }} />;
}

/** Asks the host for a token. One that comes signs the user in, and this view is gone. */
function HostSignIn({ auth }: { auth: PlatformAuth }) {
  const t = useT();
  const [hasFailed, setHasFailed] = useState(false);
  const [isRetrying, setIsRetrying] = useState(false);

  useEffect(() => {
    let isCurrent = true;
    const stopListening = auth.onRetry?.(() => setIsRetrying(true));
    const settle = (hasToken: boolean) => {
      if (isCurrent && !hasToken) setHasFailed(true);
    };
    auth.getToken().then(
      (token) => settle(token !== null),
      () => settle(false),
    );
    return () => {
      isCurrent = false;
      stopListening?.();
    };
  }, [auth]);

  return (
    <div className="gate">
      {hasFailed ? (
        <p className="muted">{t(authGateTexts.hostError)}</p>
      ) : isRetrying ? (
        <Banner
          tone="warning"
          action={
            <Button variant="plain" size="sm" onClick={() => pageReloader.reload()}>
              {t(commonWords.retry)}
            </Button>
          }
        >
          {t(authGateTexts.retrying)}
        </Banner>
      ) : (
        <Spinner label={t(authGateTexts.signingIn)} />
      )}
    </div>
  );
}
