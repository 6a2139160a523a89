// Two programs may name the same place in two ways: one from the home folder, one in full.

/** The path without detours, its parts joined by slashes. */
export function normalizeLocalPath(path: string): string {
  const slashed = /^[A-Za-z]:[\\/]/.test(path) ? path.replaceAll('\\', '/') : path;
  const [root = ''] = /^(?:~(?=\/|$)|[A-Za-z]:(?=\/|$))?\/?/.exec(slashed) ?? [];

  const parts: string[] = [];
  for (const part of slashed.slice(root.length).split('/')) {
    if (part === '' || part === '.') continue;
    if (part !== '..') parts.push(part);
    else if (parts.length > 0 && parts.at(-1) !== '..') parts.pop();
    else if (!root) parts.push(part);
  }
  const rest = parts.join('/');
  if (!root) return rest;
  if (!rest) return root === '~/' ? '~' : root;
  return `${root.replace(/\/$/, '')}/${rest}`;
}

export function sameLocalPath(a: string, b: string): boolean {
  const [first, second] = [normalizeLocalPath(a), normalizeLocalPath(b)];
  if (first === second) return true;
  if (first.startsWith('~') === second.startsWith('~')) return false;
  const rest = belowHome(first);
  return rest !== undefined && rest === belowHome(second);
}

const HOME = /^(?:~|\/Users\/[^/]+|\/home\/[^/]+|\/root|[A-Za-z]:\/Users\/[^/]+)(?=\/|$)/;

function belowHome(path: string): string | undefined {
  return HOME.test(path) ? path.replace(HOME, '') : undefined;
}
