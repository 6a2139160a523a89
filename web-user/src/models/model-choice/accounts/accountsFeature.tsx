import { useEffect, type ReactNode } from 'react';
import { useLocation } from 'react-router';
import type { Feature } from '#app/feature.ts';
import { getAccounts } from './accounts.ts';
import { useAccounts } from './useAccounts.ts';

/** Keeps what the model pickers know up to date, and lets any screen open one. */
export const accountsFeature: Feature = {
  name: 'accounts',
  register(app) {
    const { picker } = getAccounts(app);
    return app.bus.handle('account.openPicker', picker.open);
  },
  ShellProvider: AccountsProvider,
};

function AccountsProvider({ children }: { children: ReactNode }) {
  const { data, prefs } = useAccounts();
  const isInSettings = useLocation().pathname.startsWith('/settings');

  useEffect(() => void prefs.hydrate(), [prefs]);

  useEffect(() => {
    // Whoever leaves the settings may have changed their model sources there.
    return isInSettings ? () => data.invalidate() : undefined;
  }, [data, isInSettings]);

  return children;
}
