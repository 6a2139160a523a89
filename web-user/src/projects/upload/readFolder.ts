import { eachInSlices } from './inSlices.ts';

export interface UploadFile {
  /** Within the chosen folder, with `/` between its parts. */
  path: string;
  file: File;
}

export interface ChosenFolder {
  /** Empty when the browser doesn't tell. */
  name: string;
  files: UploadFile[];
}

/** What a folder chooser has found. */
export async function readChosenFolder(list: ArrayLike<File>): Promise<ChosenFolder> {
  const first = list[0] ? pathOf(list[0]) : '';
  const name = first.slice(0, Math.max(0, first.indexOf('/')));
  const files: UploadFile[] = [];
  await eachInSlices(list, (file) => {
    files.push({ path: pathOf(file).slice(name ? name.length + 1 : 0), file });
  });
  return { name, files };
}

function pathOf({ webkitRelativePath, name }: File): string {
  return (webkitRelativePath || name).replaceAll('\\', '/');
}

/**
 * What is dropped, when that is a folder. Call it within the event: the browser forgets the items
 * afterwards.
 */
export async function readDroppedFolder(
  items: Iterable<Pick<DataTransferItem, 'webkitGetAsEntry'>>,
): Promise<ChosenFolder | undefined> {
  const [entry] = [...items].map((item) => item.webkitGetAsEntry()).filter((found) => found);
  if (!entry?.isDirectory) return undefined;
  return { name: entry.name, files: await filesIn(entry, entry.fullPath.length + 1) };
}

/** `start`: where in the entry's full path the one within the chosen folder begins. */
async function filesIn(entry: FileSystemEntry, start: number): Promise<UploadFile[]> {
  if (entry.isFile) {
    const file = await new Promise<File>((resolve, reject) =>
      (entry as FileSystemFileEntry).file(resolve, reject),
    );
    return [{ path: entry.fullPath.slice(start), file }];
  }
  if (!entry.isDirectory) return [];

  const reader = (entry as FileSystemDirectoryEntry).createReader();
  const files: UploadFile[] = [];
  for (;;) {
    // A folder tells its entries in portions, and an empty one at the end.
    const entries = await new Promise<FileSystemEntry[]>((resolve, reject) =>
      reader.readEntries(resolve, reject),
    );
    if (entries.length === 0) return files;
    for (const found of await Promise.all(entries.map((inner) => filesIn(inner, start)))) {
      for (const file of found) files.push(file);
    }
  }
}
