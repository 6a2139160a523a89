import { isRecord } from '@qd/core/json.ts';
import type { Log } from '../log/fileLog.ts';
import { readJsonFile, writeJsonFile } from '../stateFile.ts';
import { isAbsolutePath } from '../ipc/validate.ts';

const MAX_BOOK = 1000;

/**
 * Remembers which folder of this computer each local project has, as neither the service nor the
 * local execution program tells. The projects set last stay.
 */
export function createFolderBook(file: string, log: Log) {
  const reading = (): Promise<Map<string, string>> => (book ??= readJsonFile(file).then(foldersOf));
  let book: Promise<Map<string, string>> | undefined;

  return {
    async get(projectId: string): Promise<string | undefined> {
      return (await reading()).get(projectId);
    },
    /** What can't be written holds for this run. */
    async set(projectId: string, folder: string): Promise<void> {
      const folders = await reading();
      folders.delete(projectId);
      folders.set(projectId, folder);
      for (const oldest of folders.keys()) {
        if (folders.size <= MAX_BOOK) break;
        folders.delete(oldest);
      }
      const content = { version: 1, folders: Object.fromEntries(folders) };
      await writeJsonFile(file, content).catch((error: Error) => {
        log(`local-project-folders: 写盘失败 ${error.message}`);
      });
    },
  };
}

function foldersOf(content: unknown): Map<string, string> {
  const folders = isRecord(content) && isRecord(content.folders) ? content.folders : {};
  return new Map(
    Object.entries(folders).filter((entry): entry is [string, string] => isAbsolutePath(entry[1])),
  );
}
