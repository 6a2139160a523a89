/*
 * Shows one row whose button pauses or resumes the folders of this computer through the sync port.
 * What it says is derived from the folder list on each render: folders held by conflicts are
 * dropped, and the rest count as paused only if all of them are. A click walks that list one
 * folder at a time, then reloads both this row's list and the folder store of the port, so the
 * label follows from fresh data and not from what was asked for.
 */
import type { SyncPort } from '@qd/core/platform/sync.ts';
import { formatPair, type TextPair } from '@qd/core/text.ts';
import { useState } from 'react';
import { helperReason } from '#app/helperErrors.ts';
import { useAsyncData } from '#app/useAsyncData.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, SettingsRow } from '#kit/ui/index.ts';
import { syncFolderStoreOf } from '../state/syncFolders.ts';
import { isPausedByConflicts } from '../state/syncLook.ts';

const texts = {
  running: { zh: '暂停同步', en: 'Pause sync' },
  paused: { zh: '同步已暂停', en: 'Sync is paused' },
  none: { zh: '这台电脑还没有同步文件夹', en: 'No sync folders on this computer yet' },
  catchesUp: { zh: '恢复后自动补齐', en: 'Catches up when you resume' },
  pause: { zh: '暂停', en: 'Pause' },
  resume: { zh: '恢复', en: 'Resume' },
  pauseFailed: { zh: '暂停同步失败：{error}', en: 'Couldn’t pause sync: {error}' },
  resumeFailed: { zh: '恢复同步失败：{error}', en: 'Couldn’t resume sync: {error}' },
} satisfies Record<string, TextPair>;

/**
 * Pauses and resumes all folders of this computer. Those that wait for the user to resolve conflicts
 * stay as they are.
 */
export function PauseAllSyncRow({ port }: { port: SyncPort }) {
  const t = useT();
  const { data, error: loadError, reload } = useAsyncData(() => port.folders(), [port]);
  const [isBusy, setIsBusy] = useState(false);
  /** What the user last asked for and didn't get. */
  const [failure, setFailure] = useState<TextPair>();

  const folders = (data ?? []).filter((folder) => !isPausedByConflicts(folder));
  const isLoaded = data !== undefined || loadError !== undefined;
  // An empty list isn't paused, though every() would be true for it. One paused and one running
  // folder also give false, so the button then offers to pause.
  const isPaused = folders.length > 0 && folders.every(({ status }) => status === 'paused');

  async function toggle(): Promise<void> {
    const pausing = !isPaused;
    setIsBusy(true);
    setFailure(undefined);
    try {
      for (const { syncFolderId, status } of folders) {
        // Skips folders that are already in the wanted state. A rejected call ends the loop:
        // earlier folders keep their new state and later ones aren't tried.
        if ((status === 'paused') !== pausing) await port.pause(syncFolderId, pausing);
      }
    } catch (error) {
      setFailure(failedText(pausing ? texts.pauseFailed : texts.resumeFailed, error));
    }
    // Runs after a failure too, since some folders may have changed by then. The button stays busy
    // until both lists are read again.
    await Promise.all([reload(), syncFolderStoreOf(port).reload()]);
    setIsBusy(false);
  }

  // A failed click is shown before a failed load, and either takes the place of the state text.
  // The next click clears only the first.
  const problem =
    failure ?? (loadError === undefined ? undefined : failedText(texts.pauseFailed, loadError));

  function state(): TextPair | undefined {
    if (!isLoaded) return commonWords.loading;
    if (folders.length === 0) return texts.none;
    return isPaused ? texts.catchesUp : undefined;
  }
  const stateText = state();
  return (
    <SettingsRow
      title={t(isPaused ? texts.paused : texts.running)}
      sub={
        problem ? (
          <span className="so-bad" role="alert">
            {t(problem)}
          </span>
        ) : (
          stateText && t(stateText)
        )
      }
    >
      <Button
        variant="plain"
        size="sm"
        busy={isBusy}
        disabled={folders.length === 0}
        onClick={toggle}
      >
        {t(isPaused ? texts.resume : texts.pause)}
      </Button>
    </SettingsRow>
  );
}

/**
 * Puts the reason from helperReason into {error}, or the words for trying again later when there
 * is none.
 */
function failedText(what: TextPair, error: unknown): TextPair {
  return formatPair(what, { error: helperReason(error) ?? commonWords.tryAgainLater });
}
