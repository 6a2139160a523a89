/*
 * Opens the unreleased features before starting the app; a failed start is shown in `root` and
 * rethrown.
 */
import { openUnreleasedFeatures } from '@qd/web-user';
import { showStartFailure } from './startFailure.ts';
import { start } from './start.ts';

openUnreleasedFeatures();
const root = document.getElementById('root')!;
start(root).catch((error: unknown) => {
  showStartFailure(root);
  throw error;
});
