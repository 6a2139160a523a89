import { helperNotRunning } from './helper/error.ts';
import type { AuthorizeFolder, HelperUserDeps } from './local-services.ts';

/** This build has no local execution program that could take note of a folder. */
export function createFolderAuthorizer(_deps: HelperUserDeps): AuthorizeFolder {
  return async () => {
    throw helperNotRunning();
  };
}
