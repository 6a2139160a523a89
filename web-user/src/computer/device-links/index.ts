// Sessions in the cloud whose tools work on the user's devices: their links, folders and logs.

export { registerDeviceLinks, registerFolderAccess } from './registerDeviceLinks.tsx';
