/*
 * Looks for the program's file in a fixed order and returns the first path that can be run.
 */
import { accessSync, constants, statSync } from 'node:fs';
import path from 'node:path';

export interface HelperBinaryOptions {
  platform?: NodeJS.Platform;
  packaged: boolean;
  /** The app's own program. */
  execPath: string;
  /** Holds the built host script. */
  distDir: string;
  arch: string;
  env: NodeJS.ProcessEnv;
}

/** Where the local execution program is. Null: this computer has none. */
export function helperBinary(options: HelperBinaryOptions): string | null {
  const { platform = process.platform, packaged, execPath, distDir, arch, env } = options;
  const isWindows = platform === 'win32';
  const name = isWindows ? 'cloud-helper.exe' : 'cloud-helper';
  // A packaged app looks only beside its own program; the environment variables have no say there.
  if (packaged) return [path.join(path.dirname(execPath), name)].find(isExecutable) ?? null;

  const vendor = path.join(distDir, '../../../vendor/cloud-helper/bin');
  const candidates = [
    env.QD_HELPER_BIN,
    env.CLOUD_HELPER_BIN,
    path.join(vendor, `${isWindows ? 'windows' : platform}-${arch}`, name),
  ];
  // An unset variable is skipped, and so is one whose file can't be run, which lets the search go
  // on to the next place.
  return candidates.find((file) => file && isExecutable(file)) ?? null;
}

function isExecutable(file: string): boolean {
  try {
    accessSync(file, constants.X_OK);
    // Folders usually pass the execute check too, so the kind is checked as well.
    return statSync(file).isFile();
  } catch {
    return false;
  }
}
