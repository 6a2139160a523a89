/** The mode of a file that its owner alone may read. On Windows, the folder it lies in decides that. */
export const OWNER_ONLY = process.platform === 'win32' ? 0o666 : 0o600;
