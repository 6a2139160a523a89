/*
 * Asks the user before a project gets a folder of this computer, and before a sync conflict is
 * settled. Both folder requests pass the sent path to `granted`, look up the project's name, ask,
 * and return the params with the granted path in place of the sent one. A conflict request is
 * identified by an id, so the helper is asked which file it is about. Nothing reads the result of
 * `ask`: a refusal has an effect when `ask` rejects, because the params are then not returned.
 */
import { realpath } from 'node:fs/promises';
import { isRecord } from '@qd/core/json.ts';
import type { TextPair } from '@qd/core/text.ts';
import { mainCommon, tr } from '../../i18n.ts';
import { displayPath } from '../display.ts';
import { tooBroad } from '../tooBroad.ts';
import { type ConsentContext, type Consents, joinLines, projectName } from './consent.ts';

const texts = {
  syncOnlyPicked: {
    zh: '只能同步在选择框里选过的文件夹',
    en: 'You can only sync a folder you chose in the folder picker.',
  },
  sync: {
    zh: '把这个文件夹同步到项目「{name}」？',
    en: 'Sync this folder with project “{name}”?',
  },
  syncDetail: {
    zh: '文件夹里的文件会上传到云端，云端的改动也会写回这个文件夹。',
    en: 'Files in this folder will be uploaded to the cloud, and changes in the cloud will be written back to it.',
  },
  syncAction: { zh: '同步', en: 'Sync' },
  noConflict: { zh: '找不到冲突文件', en: 'Couldn’t find the conflicting file.' },
  useCloud: {
    zh: '用云端版本覆盖这台电脑上的文件？',
    en: 'Replace the file on this computer with the cloud version?',
  },
  useCloudDetail: {
    zh: '这台电脑上这份的改动会被云端版本替换。',
    en: 'Changes to this copy on this computer will be replaced by the cloud version.',
  },
  useCloudAction: { zh: '用云端版本', en: 'Use cloud version' },
  useLocal: {
    zh: '保留这台电脑上的版本？',
    en: 'Keep the version on this computer?',
  },
  useLocalDetail: {
    zh: '云端版本会被丢弃，这台电脑上的版本随后同步到云端。',
    en: 'The cloud version will be discarded, and the version on this computer will then sync to the cloud.',
  },
  useLocalAction: { zh: '保留本机版本', en: 'Keep local version' },
  workOnlyPicked: {
    zh: '只能用在选择框里选过的文件夹',
    en: 'You can only use a folder you chose in the folder picker.',
  },
  noHome: { zh: '取不到主目录', en: 'Couldn’t find your home folder.' },
  work: {
    zh: '把这个文件夹作为项目「{name}」在这台电脑上的文件夹？',
    en: 'Use this folder for project “{name}” on this computer?',
  },
  workDetail: {
    zh: '云端 Agent 在这台电脑上执行这个项目的任务时从这里开始，按这台电脑的执行授权读写文件、运行命令。文件夹不会同步到云端。',
    en: 'When the cloud Agent runs this project’s tasks on this computer, it starts here and reads and writes files and runs commands within this computer’s permissions. The folder won’t sync to the cloud.',
  },
  workAction: { zh: '使用这个文件夹', en: 'Use this folder' },
} satisfies Record<string, TextPair>;

/** Folders of this computer that belong to a project, and the files in them. */
export function folderConsents(context: ConsentContext): Consents {
  const { ask, granted, helper, home } = context;

  /** The folder's real path, which is what the user sees and the program gets. */
  async function pickedFolder(path: unknown, refusal: TextPair): Promise<string> {
    // A value that isn't a string is turned into one, so a missing path is looked up as
    // “undefined”. Null ends the request with the caller's own refusal text.
    const real = await granted(String(path));
    if (real === null) throw new Error(tr(refusal));
    return real;
  }

  /** A folder that agents work in. */
  const workFolder: Consents[string] = async (params) => {
    const path = await pickedFolder(params.path, texts.workOnlyPicked);
    // The check for a broad folder compares with home, so an unknown home stops the request
    // instead of skipping the check.
    if (!home) throw new Error(tr(texts.noHome));
    // `path` is a real path, so home has to be resolved too. If /home/me were a link to /data/me,
    // the two spellings of one folder would not match. A home that can't be resolved is compared
    // as it stands.
    if (tooBroad(path, await realpath(home).catch(() => home))) {
      throw new Error(`INVALID_ARGUMENT: ${tr(mainCommon.folderTooBroad)}`);
    }
    const name = await projectName(context, params.project_id);
    await ask({
      message: tr(texts.work, { name }),
      detail: joinLines(displayPath(path, 300), '', tr(texts.workDetail)),
      action: tr(texts.workAction),
    });
    // The granted path comes last so that it replaces the `path` inside params. The other way
    // round, the sent one would win.
    return { ...params, path };
  };

  return {
    async 'sync.authorize_folder'(params) {
      // Such a folder doesn't sync.
      if (params.origin === 'local_run') return workFolder(params);
      const path = await pickedFolder(params.path, texts.syncOnlyPicked);
      const name = await projectName(context, params.project_id);
      await ask({
        message: tr(texts.sync, { name }),
        detail: joinLines(displayPath(path, 300), '', tr(texts.syncDetail)),
        action: tr(texts.syncAction),
      });
      return { ...params, path };
    },

    async 'sync.resolve_conflict'(params) {
      const { choice, conflict_id } = params;
      // These two choices have a dialog; another value goes back as it came.
      if (choice !== 'keep_local' && choice !== 'keep_cloud') return params;
      const conflict = await helper('sync.conflict_diff', { conflict_id });
      // An answer that isn't a record leaves the path empty, and the request then fails before a
      // dialog that couldn't say which file it means.
      const path = isRecord(conflict) ? displayPath(conflict.path, 300) : '';
      if (!path) throw new Error(tr(texts.noConflict));

      const [message, detail, action] =
        choice === 'keep_cloud'
          ? [texts.useCloud, texts.useCloudDetail, texts.useCloudAction]
          : [texts.useLocal, texts.useLocalDetail, texts.useLocalAction];
      // Either choice gives up one side's changes, hence the warning style for both.
      await ask({
        message: tr(message),
        detail: joinLines(path, '', tr(detail)),
        action: tr(action),
        warning: true,
      });
      return params;
    },

    'local_exec.set_workdir': workFolder,
  };
}
