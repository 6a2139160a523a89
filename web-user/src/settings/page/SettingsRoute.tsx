import { useMemo } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { ACCOUNT_URL } from '#app/pageLinks.ts';
import {
  loginMethodsLabel,
  SettingsHostProvider,
  type SettingsHost,
} from '#app/settings-bridge/index.ts';
import { useSignOut } from '#app/useSignOut.tsx';
import { useWorkspace } from '#app/workspace/index.ts';
import { SettingsPage } from './SettingsPage.tsx';
import { useSettingsPrefs } from './useSettingsPrefs.ts';

/** The settings, with all that their panes ask of the page around them. */
export function SettingsRoute() {
  const { platform, navigation } = useAppServices();
  const { user, workspace, reloadWorkspace } = useWorkspace();
  const signOut = useSignOut();
  const prefs = useSettingsPrefs();

  const me = useMemo(() => ({ user, workspace }), [user, workspace]);
  const loginMethod = useMemo(
    () => () => loginMethodsLabel(user, platform.auth.mode),
    [user, platform],
  );
  const host = useMemo<SettingsHost>(
    () => ({
      me,
      loginMethod,
      prefs,
      reloadWorkspace,
      go: navigation.goTo,
      accountUrl: ACCOUNT_URL,
      signOut: platform.canSignOut ? signOut : undefined,
      ...(platform.caps.isClient && {
        hostPanes: platform.slots.settingsPanes,
        hostSections: platform.slots.settingsSections,
      }),
    }),
    [me, loginMethod, prefs, reloadWorkspace, signOut, platform, navigation],
  );
  return (
    <SettingsHostProvider value={host}>
      <SettingsPage />
    </SettingsHostProvider>
  );
}
