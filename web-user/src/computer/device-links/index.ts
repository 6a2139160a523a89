// Sessions in the cloud whose tools work on the user's devices: their links, folders and logs.

export { parseLocalExecStatus } from './execViews.ts';
export { registerDeviceLinks, registerFolderAccess } from './registerDeviceLinks.tsx';
