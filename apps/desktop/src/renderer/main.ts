import { showStartFailure } from './start-failure.ts';
import { start } from './start.ts';

const root = document.getElementById('root')!;
start(root).catch((error: unknown) => {
  showStartFailure(root);
  throw error;
});
