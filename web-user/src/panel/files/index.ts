// A project's files to look at, in the panel beside a chat and on the project's own page.

export {
  FileBody,
  FileModeSwitch,
  useFileMode,
  type FileBodyProps,
  type FileMode,
} from './FileBody.tsx';
export { FileTree, type FileTreeProps } from './FileTree.tsx';
export { createFolderTree, type Folder, type Folders, type FolderTree } from './folderTree.ts';
export { formatByteSize } from './formatByteSize.ts';
export { openedFile, type OpenedFile } from './openedFile.ts';
export { foldersAbove } from './treeRows.ts';
