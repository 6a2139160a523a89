/**
 * Registers a file that the user picked or dropped as granted. It stands in neither channel list:
 * the bridge object alone uses it, so no page can grant itself a path.
 */
export const GRANT_FILE_CHANNEL = 'files:grantFile';
