/*
 * Shows the sign-in method and, where the environment offers signOut, a button for it. The row is
 * left out without signOut, so leave is reached only when there is something to call.
 */
import type { TextPair } from '@qd/core/text.ts';
import { useState } from 'react';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, ErrorBanner, SettingsRow } from '#kit/ui/index.ts';

const texts = {
  loginWith: { zh: '登录方式', en: 'Signed in with' },
  signOut: { zh: '退出登录', en: 'Sign out' },
  signOutSub: { zh: '退出后云端任务继续运行', en: 'Cloud tasks keep running after you sign out' },
  signOutButton: { zh: '退出', en: 'Sign out' },
} satisfies Record<string, TextPair>;

/** How the user signed in, and the way out. */
export function SecurityPane() {
  const t = useT();
  const { loginMethod, signOut } = useSettingsEnv().auth;
  const [isLeaving, setIsLeaving] = useState(false);
  const [error, setError] = useState<unknown>();

  async function leave(): Promise<void> {
    setIsLeaving(true);
    setError(undefined);
    try {
      await signOut?.();
    } catch (failure) {
      // Only a failure makes the button usable again. After a successful sign-out it stays busy,
      // so it can't be pressed twice while the app moves on. An error from an earlier try was
      // cleared when this one began.
      setError(failure);
      setIsLeaving(false);
    }
  }

  return (
    <>
      <ErrorBanner error={error} />
      <div className="sgroup">
        <SettingsRow title={t(texts.loginWith)} sub={loginMethod()} />
        {signOut && (
          <SettingsRow title={t(texts.signOut)} sub={t(texts.signOutSub)}>
            <Button variant="plain" busy={isLeaving} onClick={() => void leave()}>
              {t(texts.signOutButton)}
            </Button>
          </SettingsRow>
        )}
      </div>
    </>
  );
}
