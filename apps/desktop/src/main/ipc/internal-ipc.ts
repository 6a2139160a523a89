/**
 * Has a file granted that the user picked or dropped. It stands in neither channel list, since only
 * the bridge script uses it.
 */
export const GRANT_FILE_CHANNEL = 'files:grantFile';
