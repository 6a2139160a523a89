const FOLDER_CODES = /^(?:FOLDER_NOT_AUTHORIZED|NO_SYNC_FOLDER|SYNC_FOLDER_MISSING)\b/;

/**
 * Whether the local execution program has refused something for want of the project's folder. Takes the
 * code of the failure, or its message, which begins with that.
 */
export function lacksFolder(failure: string | undefined): boolean {
  return failure !== undefined && FOLDER_CODES.test(failure);
}
