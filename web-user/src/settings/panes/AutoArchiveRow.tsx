import { useSettingsHost } from '#app/settings-bridge/index.ts';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { useT } from '#kit/text/useT.ts';
import { Select, SettingsRow } from '#kit/ui/index.ts';
import { generalTexts as texts } from './generalTexts.ts';
import { RowError } from './RowError.tsx';
import { useSavedChoice } from './useSavedChoice.ts';

/** Days without a new message; 0 for never. */
const CHOICES = [0, 7, 30];

/** When the service archives chats of the workspace by itself. */
export function AutoArchiveRow() {
  const t = useT();
  const { call } = useSettingsEnv();
  const { me, reloadWorkspace } = useSettingsHost();
  const stored = me.workspace.settings?.auto_archive_days ?? 0;
  const { value, choose, isSaving, error } = useSavedChoice(stored, async (days) => {
    const { workspace_id } = me.workspace;
    const settings = { auto_archive_days: days };
    await call('workspace.UpdateSettings', { workspace_id, settings });
    await reloadWorkspace?.();
  });
  // Another client may have set a number that isn't offered here.
  const choices = CHOICES.includes(value) ? CHOICES : [...CHOICES, value];
  return (
    <>
      <SettingsRow title={t(texts.archive)} sub={t(texts.archiveSub)}>
        <Select
          aria-label={t(texts.autoArchive)}
          value={String(value)}
          options={choices.map((n) => ({
            value: String(n),
            label: n === 0 ? t(texts.never) : t(texts.afterDays, { n }),
          }))}
          disabled={isSaving}
          onChange={(days) => void choose(Number(days))}
        />
      </SettingsRow>
      <RowError error={error} text={texts.saveFailed} />
    </>
  );
}
