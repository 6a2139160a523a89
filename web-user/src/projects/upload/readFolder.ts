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
  const files: UploadFile[] = [];
  await eachInSlices(list, (file) => {
    files.push({ path: (file.webkitRelativePath || file.name).replaceAll('\\', '/'), file });
  });
  return withoutOwnName(files);
}

/**
 * What is dropped, when that is a folder. Call it within the event: the browser forgets the items
 * afterwards.
 */
export async function readDroppedFolder(
  items: Iterable<Pick<DataTransferItem, 'webkitGetAsEntry'>>,
): Promise<ChosenFolder | undefined> {
  const [entry] = [...items].map((item) => item.webkitGetAsEntry()).filter((found) => found);
  return entry?.isDirectory ? withoutOwnName(await filesIn(entry)) : undefined;
}

async function filesIn(entry: FileSystemEntry): Promise<UploadFile[]> {
  if (entry.isFile) {
    const file = await new Promise<File>((resolve, reject) =>
      (entry as FileSystemFileEntry).file(resolve, reject),
    );
    return [{ path: entry.fullPath.replace(/^\//, ''), file }];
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
    for (const found of await Promise.all(entries.map(filesIn))) {
      for (const file of found) files.push(file);
    }
  }
}

function withoutOwnName(files: UploadFile[]): ChosenFolder {
  const first = files[0]?.path ?? '';
  const name = first.slice(0, Math.max(0, first.indexOf('/')));
  if (name) for (const file of files) file.path = file.path.slice(name.length + 1);
  return { name, files };
}
