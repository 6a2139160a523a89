import type { ReactNode } from 'react';
import type { Feature } from '../feature.ts';
import { useWorkspace } from '../workspace/index.ts';
import { PreferencesProvider } from './PreferencesProvider.tsx';

/** The signed-in user's preferences, around the whole shell. */
export const preferencesFeature: Feature = { name: 'preferences', ShellProvider: UserPreferences };

function UserPreferences({ children }: { children: ReactNode }) {
  const { user_id } = useWorkspace().user;
  return (
    <PreferencesProvider key={user_id} userId={user_id}>
      {children}
    </PreferencesProvider>
  );
}
