import path from 'node:path';

const SYSTEM_FOLDERS = new Set(['System', 'Library', 'Applications']);

/**
 * Whether a folder holds far more than a project: a disk, the home folder or what it lies in,
 * anything directly below the root, and the system's own folders. Takes real paths.
 */
export function tooBroad(real: string, home: string, platform = process.platform): boolean {
  const folder = partsOf(real, platform);
  const homeParts = partsOf(home, platform);
  const holdsHome = folder.every((part, index) => part === homeParts[index]);
  // The first part is the root.
  return folder.length <= 2 || holdsHome || SYSTEM_FOLDERS.has(folder[1]!);
}

function partsOf(folder: string, platform: NodeJS.Platform): string[] {
  const isWindows = platform === 'win32';
  const { root } = (isWindows ? path.win32 : path.posix).parse(folder);
  const names = folder.slice(root.length).split(isWindows ? /[\\/]/ : '/');
  const parts = names.filter(Boolean).map((name) => (isWindows ? name.toLowerCase() : name));
  // Where macOS really keeps what shows as "/tmp", "/etc" and "/var".
  if (platform === 'darwin' && parts[0] === 'private') parts.shift();
  return [root.toLowerCase(), ...parts];
}
