/** One object, so that reads compare equal. */
export const emptyKeyList: readonly string[] = [];
