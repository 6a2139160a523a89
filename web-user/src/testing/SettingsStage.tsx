/*
 * Puts a pane inside the sidebar's providers, with preferences, the settings host and its bridge
 * around it. `SettingsStage` hands on the host fields it is given, and `Host` builds the
 * provider's value from them. `Host` sits beneath `PreferencesProvider`, so its call of
 * `useSettingsPrefs` runs inside that.
 */
import type { User, Workspace } from '@qd/contracts/workspace.ts';
import { useMemo, type ReactNode } from 'react';
import type { AppServices } from '#app/appServices.ts';
import { PreferencesProvider } from '#app/preferences/index.ts';
import {
  SettingsBridge,
  SettingsHostProvider,
  type SettingsHost,
} from '#app/settings-bridge/index.ts';
import { useSettingsPrefs } from '#settings/page/useSettingsPrefs.ts';
import { SidebarStage } from './SidebarStage.tsx';

export interface SettingsStageProps extends Partial<SettingsHost> {
  app: AppServices;
  workspace?: Partial<Workspace>;
  children: ReactNode;
}

const user: User = { user_id: 'u1' };

/** What the settings page has around a pane. */
export function SettingsStage({ app, children, ...host }: SettingsStageProps) {
  return (
    <SidebarStage app={app}>
      <PreferencesProvider userId={user.user_id}>
        <Host {...host}>
          <SettingsBridge>{children}</SettingsBridge>
        </Host>
      </PreferencesProvider>
    </SidebarStage>
  );
}

function Host({ workspace, children, ...host }: Omit<SettingsStageProps, 'app'>) {
  const prefs = useSettingsPrefs();
  const me = useMemo(
    () => ({ user, workspace: { workspace_id: 'w1', ...workspace } }),
    [workspace],
  );
  // `host` comes last, so a given `me` replaces the one made above, and `workspace` then changes
  // nothing.
  return (
    <SettingsHostProvider value={{ me, loginMethod: () => '', prefs, ...host }}>
      {children}
    </SettingsHostProvider>
  );
}
