/**
 * The path below the project's folder that an agent means by what it wrote; null for one that leads
 * anywhere else. Files of the project are asked for by what comes from here alone.
 */
export function relativeProjectPath(written: string, workdir: string | undefined): string | null {
  const path = written.trim();
  if (/[\0\\]/.test(path) || /^(?:~|[a-z]:\/)/i.test(path)) return null;

  const below = path.startsWith('/') ? withoutFolder(path, workdir) : path;
  const relative = below?.replace(/^(?:\.?\/+)+/, '').replace(/\/{2,}/g, '/');
  if (!relative || relative.endsWith('/')) return null;
  return relative.split('/').some((name) => name === '.' || name === '..') ? null : relative;
}

function withoutFolder(path: string, workdir = ''): string | undefined {
  const folder = `${workdir.replace(/\/+$/, '')}/`;
  return folder !== '/' && path.startsWith(folder) ? path.slice(folder.length) : undefined;
}
