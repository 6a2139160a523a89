/*
 * Ties projects that run on this computer to their folders. A new project takes two calls: a pick
 * keeps the real path in memory under a random token, and a later bind compares the project with
 * that path's digest, tells the helper and enters the folder in the book. Showing a folder starts
 * from the book and repeats the checks, since both the disk and the service may have changed.
 * Adding one more folder needs no token, as the project is already known and a single call does it
 * all.
 */
import { randomUUID } from 'node:crypto';
import { realpath } from 'node:fs/promises';
import path from 'node:path';
import type { Project } from '@qd/contracts/project.ts';
import { isRecord } from '@qd/core/json.ts';
import type { TextPair } from '@qd/core/text.ts';
import { tr } from '../i18n.ts';
import { getProject } from '../site/kelvaneApi.ts';
import type { HelperUserDeps, LocalProjectFolders } from '../localServices.ts';
import { isAbsolutePath } from '../ipc/validate.ts';
import { createFolderBook } from './folderBook.ts';
import { localPathHash } from './pathHash.ts';
import { onePicker, pickProjectFolder, refuseTooBroad } from './projectFolder.ts';

/** Picked folders that wait for their project. */
const MAX_PENDING = 16;

const texts = {
  addFolder: { zh: '添加文件夹', en: 'Add folder' },
  add: { zh: '添加', en: 'Add' },
  newProject: {
    zh: '选择这台电脑上的文件夹作为本地项目。文件不会上传，智能体会在里面读写文件、运行命令。',
    en: 'Choose a folder on this computer as a local project. Files aren’t uploaded; the agent reads and writes files and runs commands in it.',
  },
  anotherFolder: {
    zh: '选择这台电脑上的另一个文件夹加入这个项目。文件不会上传，智能体可以在里面读写文件、运行命令。',
    en: 'Choose another folder on this computer to add to this project. Files aren’t uploaded; the agent can read and write files and run commands in it.',
  },
  pickGone: {
    zh: '没有找到选中的文件夹，请重新添加',
    en: 'Couldn’t find the selected folder. Add it again.',
  },
  otherFolder: {
    zh: '这个项目不是用选中的文件夹创建的',
    en: 'This project wasn’t created from the selected folder.',
  },
  notLocal: { zh: '只有本地项目可以添加文件夹', en: 'Only local projects can add folders.' },
  alreadyRoot: {
    zh: '这个文件夹已经是项目文件夹了',
    en: 'This folder is already the project folder.',
  },
  outdated: {
    zh: '这台电脑上的客户端版本太旧，更新后才能添加文件夹',
    en: 'The app on this computer is out of date. Update it to add folders.',
  },
  noFolder: {
    zh: '这台电脑上没有记下这个项目的文件夹',
    en: 'This computer has no folder on record for this project.',
  },
  folderGone: {
    zh: '找不到这个项目的文件夹，可能已被移动或删除',
    en: 'Couldn’t find this project’s folder. It may have been moved or deleted.',
  },
  folderChanged: {
    zh: '这个文件夹已不是这个项目的文件夹',
    en: 'This folder no longer belongs to this project.',
  },
} satisfies Record<string, TextPair>;

/**
 * Joins projects to folders of this computer. The page never learns a path: it gets a token for the
 * picked folder, and the digest by which the service tells the project's folder from others.
 */
export function createLocalProjectFolders(deps: HelperUserDeps): LocalProjectFolders {
  const { shell, platform, log, kelvaneGet, grants, helperRequest } = deps;
  const bookFile = path.join(shell.app.paths.userData, 'local-project-folders.json');
  const book = createFolderBook(bookFile, log);
  // Shared by `pick` and `addExtra`, so either one blocks the other while its dialog is open.
  // `bind` and `reveal` ask nothing and don't take the slot.
  const withPicker = onePicker();
  // Held in memory alone, so a token doesn't outlive this run. A Map keeps the order of insertion,
  // which makes its first key the oldest pick.
  const pending = new Map<string, { path: string; pathHash: string }>();

  // Gives the real path, or null when cancelled. `reason` ends up as a tag in the error for a
  // folder that is too broad; without it that error has no tag.
  const pickFolder = (message: TextPair, reason?: string): Promise<string | null> => {
    const question = {
      title: tr(texts.addFolder),
      message: tr(message),
      buttonLabel: tr(texts.add),
    };
    return pickProjectFolder(deps, question, reason);
  };

  return {
    pick: () =>
      withPicker(async () => {
        const folder = await pickFolder(texts.newProject);
        if (folder === null) return null;
        // The folder has passed the checks of the picker by now, and the grant is for its real
        // path rather than for a link to it.
        await grants.grant(folder);

        const token = randomUUID();
        const pathHash = localPathHash(folder, platform);
        pending.set(token, { path: folder, pathHash });
        // The new pick is already in the map, so with 16 waiting it now holds 17 and the first one
        // goes. Its token then fails in `bind` with NOT_FOUND.
        const [oldest] = pending.keys();
        if (pending.size > MAX_PENDING) pending.delete(oldest!);
        return { token, name: path.basename(folder), pathHash };
      }),

    async bind({ token, projectId }) {
      const folder = pending.get(token);
      if (!folder) throw new Error(`NOT_FOUND: ${tr(texts.pickGone)}`);
      const project = await getProject(kelvaneGet, projectId);
      // The caller names the project, so the service's record decides: it must be local and carry
      // the digest of the picked folder. Without this check a token could tie the folder to some
      // other project.
      if (!isProjectOf(project, folder.pathHash)) {
        throw new Error(`INVALID_ARGUMENT: ${tr(texts.otherFolder)}`);
      }

      const request = { project_id: projectId, path: folder.path, origin: 'local_run' };
      // If the helper fails, this throws while the token still waits, so the caller can try again
      // with it. Dropping the token earlier would force the user to pick the folder anew.
      await helperRequest('sync.authorize_folder', request);
      pending.delete(token);
      // The book logs a failed write and keeps the entry for this run, so the bind succeeds even
      // then.
      await book.set(projectId, folder.path);
    },

    addExtra: (projectId) =>
      withPicker(async () => {
        const project = await getProject(kelvaneGet, projectId);
        // Checked before the dialog opens, so the user doesn't choose a folder for a project that
        // can't take one.
        if (project.run_location !== 'local') {
          throw new Error(`INVALID_ARGUMENT: ${tr(texts.notLocal)} [reason=not_local_project]`);
        }
        const folder = await pickFolder(texts.anotherFolder, 'too_broad');
        if (folder === null) return null;
        // Both digests are of real paths, so a link to the project's own folder is caught here
        // too.
        if (isProjectOf(project, localPathHash(folder, platform))) {
          throw new Error(`CONFLICT: ${tr(texts.alreadyRoot)} [reason=folder_is_project_root]`);
        }

        const request = { project_id: projectId, path: folder };
        const answer = await helperRequest('local_exec.add_dir', request).catch((error) => {
          // Only an unknown method is reported as an outdated helper; other errors go on
          // unchanged.
          if (!isMethodNotFound(error)) throw error;
          throw new Error(`ENV_NOT_READY: helper_outdated: ${tr(texts.outdated)}`);
        });
        // An answer that is no object counts as empty and fails the next check. The ID is
        // required, while a missing or empty name is replaced by the last part of the path.
        const { source_id: sourceId, name } = isRecord(answer) ? answer : {};
        if (typeof sourceId !== 'string' || !sourceId) {
          throw new Error('INTERNAL: helper local_exec.add_dir 没有返回 source_id');
        }
        return { sourceId, name: typeof name === 'string' && name ? name : path.basename(folder) };
      }),

    async reveal(projectId) {
      const recorded = await book.get(projectId);
      if (recorded === undefined) throw new Error(`NOT_FOUND: ${tr(texts.noFolder)}`);
      // The path was real when it was recorded, but the folder may since have been moved or
      // replaced by a link. The checks below and the display use what it resolves to now.
      const folder = await realpath(recorded).catch(() => null);
      if (folder === null) throw new Error(`FOLDER_UNREADABLE: ${tr(texts.folderGone)}`);
      await refuseTooBroad(deps, folder);
      const project = await getProject(kelvaneGet, projectId);
      // An entry in the book isn't enough: the service must still have the project as local and
      // with this digest.
      if (!isProjectOf(project, localPathHash(folder, platform))) {
        throw new Error(`INVALID_ARGUMENT: ${tr(texts.folderChanged)}`);
      }
      await shell.system.showFile(folder);
    },

    pathHashes: (paths) =>
      Promise.all(
        paths.map(async (file) => {
          // A relative path would be resolved against the working directory of this process, so it
          // gets null, as does a path that can't be resolved. One such path doesn't fail the whole
          // list.
          if (!isAbsolutePath(file, platform)) return null;
          const real = await realpath(file).catch(() => null);
          return real === null ? null : localPathHash(real, platform);
        }),
      ),
  };
}

/** Whether a project lives in the folder with this digest. */
function isProjectOf(project: Partial<Project>, pathHash: string): boolean {
  // Fields may be absent from the project; a missing one equals neither value, so the answer is
  // no.
  return project.run_location === 'local' && project.local_path_hash === pathHash;
}

/** An older program doesn't know every method. */
function isMethodNotFound(error: unknown): boolean {
  // Goes by the text, as the error's type is unknown here. -32601 is the JSON-RPC code for a
  // method that isn't found.
  return /METHOD_NOT_FOUND|method not found|-32601|unknown method/i.test(String(error));
}
