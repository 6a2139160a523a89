// What a session changed in its project.

export { FilesProvider, useFilesCall } from './filesCall.tsx';
