/*
 * Lays out the everyday preferences as one page and holds the rows for permission and language
 * itself. The permission comes from the settings host's preferences and is written back through
 * their update, while the language goes straight to the text kit; neither row keeps a copy in
 * state. The other rows and sections load and save on their own, so one of them failing doesn't
 * take the rest of the pane with it. Problems with the host preferences as a whole show as banners
 * at the top.
 */
import { PERMISSION_MODES, type PermissionMode } from '@qd/contracts/config.ts';
import { useEffect, useRef } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useSettingsHostPrefs } from '#app/settings-bridge/index.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { LANGUAGES, setLanguage } from '#kit/text/language.ts';
import { useLanguageCode, useT } from '#kit/text/useT.ts';
import { Banner, Select, SettingsRow, SettingsSection } from '#kit/ui/index.ts';
import { permissionModeTexts } from '#app/permissionModeTexts.ts';
import { UpdateSection } from '../updates/index.ts';
import { settingsPageTexts } from '../page/settingsPageTexts.ts';
import { AutoArchiveRow } from './AutoArchiveRow.tsx';
import { generalTexts as texts } from './generalTexts.ts';
import { KeepInTrayRow } from './KeepInTrayRow.tsx';
import { MessageDeliverySection } from './MessageDeliverySection.tsx';
import './panes.css';
import { SystemNotificationsSection } from './SystemNotificationsSection.tsx';

/** The user's everyday preferences. Each is kept by its owner; the pane only shows and changes it. */
export function GeneralPane({ anchor }: { anchor?: string }) {
  const t = useT();
  const { storageFailed, syncError } = useSettingsHostPrefs();
  const notifications = useRef<HTMLDivElement>(null);
  // Runs after the first render and again when the anchor changes. The ref sits on a wrapper that
  // is always drawn, so there is something to scroll to even while the section inside is still
  // reading its state.
  useEffect(() => {
    if (anchor === 'notify') notifications.current?.scrollIntoView({ block: 'start' });
  }, [anchor]);

  return (
    <>
      {storageFailed && <Banner tone="warning">{t(settingsPageTexts.storageFailed)}</Banner>}
      {syncError && <Banner>{syncError}</Banner>}
      <SettingsSection title={t(texts.permissions)} />
      <div className="sgroup">
        <PermissionRow />
      </div>
      <MessageDeliverySection />
      <SettingsSection title={t(commonWords.general)} />
      <div className="sgroup">
        <LanguageRow />
        <KeepInTrayRow />
        <AutoArchiveRow />
      </div>
      <div ref={notifications} className="sp-anchor">
        <SystemNotificationsSection />
      </div>
      <UpdateSection />
    </>
  );
}

function PermissionRow() {
  const t = useT();
  const { platform } = useAppServices();
  const { permission, update } = useSettingsHostPrefs();

  // Only 'full' needs a yes; other modes are written at once. After a no, update isn't called, and
  // since the select takes its value from the host preferences, it goes on showing the old mode.
  async function choose(mode: PermissionMode): Promise<void> {
    if (mode === 'full' && !(await platform.confirm(t(texts.fullAccess)))) return;
    update({ permission: mode });
  }

  return (
    <SettingsRow title={t(texts.permission)} sub={t(texts.permissionSub)}>
      <Select
        aria-label={t(texts.permission)}
        value={permission}
        options={PERMISSION_MODES.map((mode) => ({
          value: mode,
          label: t(permissionModeTexts[mode].name),
        }))}
        onChange={(mode) => void choose(mode)}
      />
    </SettingsRow>
  );
}

function LanguageRow() {
  const t = useT();
  const code = useLanguageCode();
  return (
    <SettingsRow title={t(texts.language)} sub={t(texts.languageSub)}>
      <Select
        aria-label={t(texts.language)}
        value={code}
        options={LANGUAGES.map(({ code: value, name }) => ({ value, label: name }))}
        onChange={setLanguage}
      />
    </SettingsRow>
  );
}
