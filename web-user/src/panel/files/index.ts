// A project's files to look at, in the panel beside a chat and on the project's own page.

export { FileBody, FileModeSwitch, useFileMode } from './FileBody.tsx';
export { FileTree } from './FileTree.tsx';
export { createFolderTree, type Folders, type FolderTree } from './folderTree.ts';
export { formatByteSize } from './formatByteSize.ts';
export { openedFile } from './openedFile.ts';
export { foldersAbove } from './treeRows.ts';
