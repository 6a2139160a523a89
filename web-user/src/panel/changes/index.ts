// What a session changed in its project. The drawer's views load with their first use.

export { changedFile, type ChangedFile } from './changedFiles.ts';
export { filesFeature } from './filesFeature.tsx';
export { FilesProvider, useFilesCall } from './filesCall.tsx';
