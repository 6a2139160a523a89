/*
 * Shows and sets the mode of a single target. useSyncSettings does the reading and saving, and its
 * state is turned into a sentence below the title, a select of three modes and a banner for
 * errors. The select holds the target's own mode, 'inherit' included, while the sentence names the
 * mode that results and where it comes from.
 */
import type { SyncTarget } from '@qd/contracts/sync.ts';
import type { TextPair } from '@qd/core/text.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Banner, errorMessage, SettingsRow } from '#kit/ui/index.ts';
import { modeNameTexts, modeTexts, sourceNameTexts } from './syncModes.ts';
import { SyncModeSelect } from './SyncModeSelect.tsx';
import { useSyncSettings } from './useSyncSettings.ts';

const texts = {
  follows: {
    zh: '跟随{from}，当前{mode}（来自{source}）',
    en: 'Follows {from}; now {mode} (from {source})',
  },
  own: {
    zh: '单独设置，当前{mode}（来自{source}）',
    en: 'Set individually; now {mode} (from {source})',
  },
} satisfies Record<string, TextPair>;

export interface SyncModeOverrideProps {
  target: SyncTarget;
  /** The level that it follows without a mode of its own. */
  from: TextPair;
  title?: TextPair;
}

/** The mode of one project or chat. */
export function SyncModeOverride({ target, from, title = modeTexts.title }: SyncModeOverrideProps) {
  const t = useT();
  const { data, error, isUnavailable, isSaving, save } = useSyncSettings(target);

  function state(): string {
    // Checked before the data, so that sync being unavailable doesn't read as still loading.
    if (isUnavailable) return t(modeTexts.unavailable);
    if (!data) return t(commonWords.loading);
    // Both texts get the same values, though only the first uses {from}. A chat on 'inherit' with
    // an effective mode of manual reads as following, now manual.
    return t(data.mode === 'inherit' ? texts.follows : texts.own, {
      from: t(from),
      mode: t(modeNameTexts[data.effective_mode]),
      source: t(sourceNameTexts[data.effective_source]),
    });
  }
  return (
    <>
      <SettingsRow wide title={t(title)} sub={state()}>
        <SyncModeSelect
          label={t(title)}
          value={data?.mode ?? 'inherit'}
          modes={['inherit', 'auto', 'manual']}
          disabled={!data || isUnavailable}
          busy={isSaving}
          onChange={(mode) => void save(mode)}
        />
      </SettingsRow>
      {error !== undefined && (
        <Banner tone="danger">{t(modeTexts.failed, { error: errorMessage(error) })}</Banner>
      )}
    </>
  );
}
