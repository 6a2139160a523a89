/*
 * Shows and changes the mode of one project, with a note on where that mode comes from. It loads
 * the settings of the project and of the user together, and hands its reload to
 * useSyncSettingsChanged. A mode set here goes along with a user setting of 'custom', so one
 * choice may take two writes, the user's first and then the project's. The answers go straight
 * into the loaded data, from which the select and the note are drawn.
 */
import type { SyncMode, SyncSettings } from '@qd/contracts/sync.ts';
import type { TextPair } from '@qd/core/text.ts';
import { useState } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useAsyncData } from '#app/useAsyncData.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { errorMessage } from '#kit/ui/index.ts';
import { modeTexts } from './syncModes.ts';
import { SyncModeSelect } from './SyncModeSelect.tsx';
import './syncOptions.css';
import { useSaveSyncSettings, useSyncSettingsChanged } from './useSyncSettings.ts';

const texts = {
  own: { zh: '这个项目单独设置，', en: 'Set for this project only. ' },
  followsCustom: {
    zh: '跟随全局设置（自定义），',
    en: 'Follows your global setting (Custom). ',
  },
  follows: { zh: '跟随全局设置，', en: 'Follows your global setting. ' },
  reset: { zh: '恢复默认', en: 'Reset to default' },
  failed: {
    zh: '同步方式读取或保存失败：{error}',
    en: 'Couldn’t load or save the sync setting: {error}',
  },
} satisfies Record<string, TextPair>;

/** What a mode means for this project. */
const modeNoteTexts: Readonly<Record<SyncMode, TextPair>> = {
  auto: {
    zh: '本地改动自动上传，云端更新自动下载。',
    en: 'Local changes upload and cloud updates download on their own.',
  },
  manual: {
    zh: '改动留在本机，切换运行位置时才同步。',
    en: 'Changes stay on this computer and sync only when you switch where it runs.',
  },
};

/** How one project is kept in step with the cloud, whatever the others do. */
export function ProjectSyncMode({ projectId }: { projectId: string }) {
  const t = useT();
  const { call } = useAppServices().api;
  const put = useSaveSyncSettings();
  const { data, error, reload, setData } = useAsyncData(async () => {
    // Without a project_id the second call reads the user's settings. Both run at once, but only a
    // failure of the first fails the load.
    const [project, user] = await Promise.all([
      call('sync.GetSyncSettings', { project_id: projectId }),
      // The project’s own can be shown and changed without them.
      call('sync.GetSyncSettings', {}).catch(() => undefined),
    ]);
    return { project, user };
  }, [call, projectId]);
  useSyncSettingsChanged(reload);
  // The choice being written, or undefined while idle. The select shows it at once, except for
  // 'inherit', where the resulting mode is known only from the answer.
  const [saving, setSaving] = useState<SyncMode | 'inherit'>();
  const [saveError, setSaveError] = useState<unknown>();

  async function choose(chosen: SyncMode | 'inherit'): Promise<void> {
    setSaving(chosen);
    setSaveError(undefined);
    try {
      // Undefined if the user's settings couldn't be read. The project's mode is then written just
      // as chosen.
      let user = data?.user;
      // May become 'inherit' below: when a custom user's default is auto, picking auto means the
      // same as following, so the project stores no mode of its own.
      let mode = chosen;
      if (user && mode !== 'inherit') {
        // A user on manual who picks auto here is first moved to custom with a default of manual,
        // and then this project is set to auto. If the first write fails, the second isn't tried.
        if (user.mode !== 'custom') {
          // Every other project goes on as before.
          const custom_default = user.mode === 'manual' ? 'manual' : 'auto';
          user = await put({ mode: 'custom', custom_default });
        } else if (mode === (user.custom_default ?? 'auto')) mode = 'inherit';
      }
      // The write is awaited before setData gets its argument, so the data shown isn't replaced
      // here until the answer is in.
      setData({ user, project: await put({ mode, project_id: projectId }) });
    } catch (failure) {
      setSaveError(failure);
    }
    // Reached after a failure too, as the catch doesn't throw again; otherwise the select would
    // stay busy.
    setSaving(undefined);
  }

  // An error takes the place of the note and its reset button. One from saving is shown before one
  // from loading, and the next choice clears it.
  const problem = saveError ?? error;
  return (
    <div className="so-own">
      <div>
        {t(modeTexts.title)}
        <SyncModeSelect
          label={t(modeTexts.title)}
          value={saving && saving !== 'inherit' ? saving : data?.project.effective_mode}
          modes={['auto', 'manual']}
          disabled={!data}
          busy={saving !== undefined}
          onChange={(mode) => void choose(mode)}
        />
      </div>
      {problem === undefined ? (
        <small>
          {!data && t(commonWords.loading)}
          {data && (
            <>
              {t(sourceText(data))}
              {t(modeNoteTexts[data.project.effective_mode])}
            </>
          )}
          {data && data.project.mode !== 'inherit' && (
            <button
              type="button"
              aria-disabled={saving !== undefined}
              onClick={() => saving === undefined && void choose('inherit')}
            >
              {t(texts.reset)}
            </button>
          )}
        </small>
      ) : (
        <small className="so-bad" role="alert">
          {t(texts.failed, { error: errorMessage(problem) })}
        </small>
      )}
    </div>
  );
}

function sourceText({ project, user }: { project: SyncSettings; user?: SyncSettings }): TextPair {
  // The project's own mode is checked first, since the user's setting matters only to a project
  // that follows. User settings that couldn't be read count as not custom.
  if (project.mode !== 'inherit') return texts.own;
  return user?.mode === 'custom' ? texts.followsCustom : texts.follows;
}
