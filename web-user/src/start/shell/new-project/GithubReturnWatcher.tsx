import { useEffect } from 'react';
import { useLocation } from 'react-router';
import { useGithubGrants } from '#projects/github/index.ts';

/** Tells when GitHub is connected. The user does that in the settings or in another window. */
export function GithubReturnWatcher({ onReady }: { onReady: () => void }) {
  const { key } = useLocation();
  const { state, reload } = useGithubGrants();
  useEffect(() => {
    const reloadNow = () => void reload();
    reloadNow();
    window.addEventListener('focus', reloadNow);
    return () => window.removeEventListener('focus', reloadNow);
  }, [key, reload]);

  useEffect(() => {
    if (state === 'ready') onReady();
    // oxlint-disable-next-line react/exhaustive-deps -- once, when it becomes ready
  }, [state]);
  return null;
}
