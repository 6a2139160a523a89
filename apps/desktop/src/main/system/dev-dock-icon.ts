import path from 'node:path';
import { BRAND } from '@qd/brand/brand.ts';

/** On macOS a run from source has no icon of its own; null where the system shows the right one. */
export function devDockIconPath(run: {
  packaged: boolean;
  platform: NodeJS.Platform;
  distDir: string;
}): string | null {
  if (run.packaged || run.platform !== 'darwin') return null;
  return path.resolve(
    run.distDir,
    '../../../config/brands',
    BRAND.id,
    'assets/desktop/icon-dev.png',
  );
}
