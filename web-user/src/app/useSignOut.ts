import { useCallback } from 'react';
import { useNavigate } from 'react-router';
import { resetApp } from './appReset.ts';
import { useAppServices } from './AppServicesProvider.tsx';

/** Signs the user out, and leaves nothing of theirs on this page. */
export function useSignOut(): () => Promise<void> {
  const app = useAppServices();
  const navigate = useNavigate();
  return useCallback(async () => {
    await resetApp(app);
    await app.platform.auth.signOut();
    await navigate('/login');
  }, [app, navigate]);
}
