/*
 * Draws the user's general sync mode, a row for exceptions while that mode is custom, a row for
 * pausing and a note on excluded files. useSyncSettings without a target reads and saves the
 * general mode; useSyncOverrides gives the exceptions, which go to the dialog together with the
 * reload it calls after a change. Whether the platform has a sync port decides between the working
 * pause row and texts that point to the desktop app. The mode select and the dialog work without
 * that port.
 */
import type { TextPair } from '@qd/core/text.ts';
import { useState } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useT } from '#kit/text/useT.ts';
import { Banner, errorMessage, Icon, InfoTip, SettingsRow } from '#kit/ui/index.ts';
import { PauseAllSyncRow } from './PauseAllSyncRow.tsx';
import { modeHint, modeNameTexts, modeTexts, userModeOf } from './syncModes.ts';
import { SyncModeSelect } from './SyncModeSelect.tsx';
import './syncOptions.css';
import { SyncOverridesDialog } from './SyncOverridesDialog.tsx';
import { useSyncOverrides, useSyncSettings } from './useSyncSettings.ts';

const texts = {
  about: { zh: '同步方式说明', en: 'About sync' },
  aboutBody: {
    zh: '默认值，项目和任务可单独设置。{hint}',
    en: 'This is the default; projects and chats can be set individually. {hint}',
  },
  overrides: { zh: '按项目或任务设置', en: 'Projects and chats' },
  defaultIs: { zh: '默认{mode}', en: 'Default: {mode}' },
  ownCount: { zh: ' · {n} 项单独设置', en: ' · {n} set individually' },
  pause: { zh: '暂停同步', en: 'Pause sync' },
  pauseInClient: {
    zh: '暂停与恢复要在装有客户端的电脑上操作',
    en: 'Pause and resume on a computer with the desktop app',
  },
  inClient: { zh: '在客户端中设置', en: 'Set in the desktop app' },
  excluded: { zh: '不同步的文件', en: 'Excluded files' },
  excludedHere: {
    zh: '遵循 .gitignore；.env 和密钥文件始终不上传',
    en: 'Follows .gitignore; .env and secret files are never uploaded',
  },
  excludedInClient: {
    zh: '按 .gitignore 与自定义规则跳过本机文件，规则在客户端里编辑',
    en: 'Skips local files by .gitignore and custom rules. Edit the rules in the desktop app',
  },
} satisfies Record<string, TextPair>;

/** How folders are kept in step with the cloud, for all projects and one by one. */
export function SyncSettingsPane() {
  const t = useT();
  const { sync } = useAppServices().platform;
  const settings = useSyncSettings();
  // isUnavailable and error show in different places: the first fills the subtitle, hides the tip
  // and disables the select, the second adds a banner below the rows.
  const { data, error, isUnavailable, isSaving, save } = settings;
  // 'auto' holds the place until the settings arrive. The select is disabled meanwhile, and the
  // row for exceptions stays hidden.
  const mode = data ? userModeOf(data) : 'auto';
  // Falls back to auto, as ProjectSyncMode does when it compares a choice with the default. The
  // two have to agree, or a project could be set to follow a default other than the one shown
  // here.
  const customDefault = data?.custom_default ?? 'auto';
  // Called in every mode, since a hook can't be conditional, though the count and the list are
  // used only under custom.
  const { overrides, reload } = useSyncOverrides(customDefault);
  // Says only that the dialog was asked for. It is drawn while the mode is custom as well, so it
  // goes away if the mode changes under it, without this being reset.
  const [isOpen, setIsOpen] = useState(false);

  // A choice in the mode row saves that mode alone, while a choice of default in the dialog saves
  // 'custom' along with it. Both go through the same save, so isSaving makes both selects busy.
  return (
    <>
      <div className="sgroup">
        <SettingsRow
          title={
            <span className="so-title">
              {t(modeTexts.title)}
              {!isUnavailable && (
                <InfoTip label={t(texts.about)}>
                  {t(texts.aboutBody, { hint: t(modeHint(mode, customDefault)) })}
                </InfoTip>
              )}
            </span>
          }
          sub={isUnavailable && t(modeTexts.unavailable)}
        >
          <SyncModeSelect
            label={t(modeTexts.title)}
            value={mode}
            modes={['auto', 'manual', 'custom']}
            disabled={!data || isUnavailable}
            busy={isSaving}
            onChange={(chosen) => void save(chosen)}
          />
        </SettingsRow>
        {mode === 'custom' && (
          <button type="button" className="srow so-go" onClick={() => setIsOpen(true)}>
            <span className="ic">
              <Icon name="grid" />
            </span>
            <span className="tx">
              <b>{t(texts.overrides)}</b>
              <small>
                {t(texts.defaultIs, { mode: t(modeNameTexts[customDefault]) })}
                {overrides.length > 0 && t(texts.ownCount, { n: overrides.length })}
              </small>
            </span>
            <Icon name="chev-right" size={14} />
          </button>
        )}
        {sync ? (
          <PauseAllSyncRow port={sync} />
        ) : (
          <SettingsRow title={t(texts.pause)} sub={t(texts.pauseInClient)}>
            <small className="so-note">{t(texts.inClient)}</small>
          </SettingsRow>
        )}
        <SettingsRow
          title={t(texts.excluded)}
          sub={t(sync ? texts.excludedHere : texts.excludedInClient)}
        >
          <small className="so-note">{t(sync ? modeTexts.unavailable : texts.inClient)}</small>
        </SettingsRow>
      </div>
      {error !== undefined && (
        <Banner tone="danger">{t(modeTexts.failed, { error: errorMessage(error) })}</Banner>
      )}
      {isOpen && mode === 'custom' && (
        <SyncOverridesDialog
          overrides={overrides}
          customDefault={customDefault}
          isDefaultBusy={isSaving}
          onDefault={(chosen) => void save('custom', chosen)}
          onChanged={reload}
          onClose={() => setIsOpen(false)}
        />
      )}
    </>
  );
}
