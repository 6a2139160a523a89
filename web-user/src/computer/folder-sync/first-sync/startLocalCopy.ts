/*
 * Asks for a folder to hold a project's copy and turns the outcome, started, no folder chosen or
 * failed, into a toast and a boolean. Errors from granting the folder or from the refresh end in
 * an error toast, so a caller reads the result instead of catching.
 */
import type { SyncPort } from '@qd/core/platform/sync.ts';
import { formatPair, type TextPair } from '@qd/core/text.ts';
import { translate } from '#kit/text/language.ts';
import type { PushToast } from '#kit/ui/index.ts';
import { grantFolder } from '../state/syncFolders.ts';
import { syncErrorText } from './firstSyncTexts.ts';

const texts = {
  started: { zh: '已开始在这台电脑上同步', en: 'Started syncing on this computer' },
  startedIn: {
    zh: '已开始在这台电脑上同步：{folder}',
    en: 'Started syncing on this computer: {folder}',
  },
  noFolder: {
    zh: '没有选择文件夹，之后可以在设置 · 同步里再添加',
    en: 'No folder chosen. You can add one later in Settings · Sync',
  },
  failed: {
    zh: '没有在这台电脑上同步：{why}',
    en: 'Didn’t start syncing on this computer: {why}',
  },
} satisfies Record<string, TextPair>;

/** Keeps a copy of a cloud project in a folder of this computer, and says how that went. */
export async function startLocalCopy(
  port: Pick<SyncPort, 'authorizeFolder' | 'refresh'>,
  projectId: string,
  toast: PushToast,
): Promise<boolean> {
  try {
    const folder = await grantFolder(port, { projectId, origin: 'settings' });
    // Getting no folder isn't an error: the toast carries no error flag, and the refresh is
    // skipped because nothing was added.
    if (!folder) {
      toast(translate(texts.noFolder));
      return false;
    }
    port.refresh();
    const { localLabel } = folder;
    // The label is checked at run time for being a non-empty string, as {folder} would otherwise
    // leave a gap in the text.
    toast(
      typeof localLabel === 'string' && localLabel
        ? translate(texts.startedIn, { folder: localLabel })
        : translate(texts.started),
    );
    return true;
  } catch (error) {
    const { text, why } = syncErrorText(error);
    // A reason goes into the {why} of the failed text; without one, the text from syncErrorText
    // stands by itself.
    toast(translate(why ? formatPair(texts.failed, { why }) : text), { error: true });
    return false;
  }
}
