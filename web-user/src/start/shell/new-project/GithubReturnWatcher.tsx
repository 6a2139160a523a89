import { useEffect } from 'react';
import { useLocation } from 'react-router';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useGithubGrants } from '#projects/github/index.ts';

/** Tells when GitHub is connected. The user does that in the settings or in another window. */
export function GithubReturnWatcher({ onReady }: { onReady: () => void }) {
  const { key } = useLocation();
  const { bus } = useAppServices();
  const { state, reload } = useGithubGrants();
  useEffect(() => {
    const reloadNow = () => void reload();
    reloadNow();
    window.addEventListener('focus', reloadNow);
    // The desktop app has the focus before it has finished the connection.
    const removeHandler = bus.handle('connectors.changed', reloadNow);
    return () => {
      window.removeEventListener('focus', reloadNow);
      removeHandler();
    };
  }, [key, reload, bus]);

  useEffect(() => {
    if (state === 'ready') onReady();
    // oxlint-disable-next-line react/exhaustive-deps -- once, when it becomes ready
  }, [state]);
  return null;
}
