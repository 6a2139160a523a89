/** How the settings were entered, and how far the user has gone inside them. */
export interface SettingsTrail {
  /** The last page outside the settings, with its query. */
  from?: string;
  /** The page before it. */
  beforeFrom?: string;
  /** 0 outside the settings, 1 on the page where they were entered, infinite where Back led into them. */
  depth: number;
}

export function isSettingsPath(pathname: string): boolean {
  return pathname === '/settings' || pathname.startsWith('/settings/');
}

/** The trail after a navigation has led to the location. */
export function followTrail(
  trail: SettingsTrail,
  { pathname, search }: Pick<Location, 'pathname' | 'search'>,
  type: 'PUSH' | 'POP' | 'REPLACE',
): SettingsTrail {
  const { from, beforeFrom, depth } = trail;
  if (!isSettingsPath(pathname)) {
    const isReplaced = type === 'REPLACE' && depth === 0;
    return {
      from: pathname + search,
      beforeFrom: isReplaced ? beforeFrom : from,
      depth: 0,
    };
  }
  // What lies before them then may be another site.
  if (depth === 0 && type === 'POP') return { from, depth: Infinity };
  // An address that only leads on to the settings is none to go back to.
  if (depth === 0) return { from: type === 'REPLACE' ? beforeFrom : from, depth: 1 };
  if (type === 'PUSH') return { ...trail, depth: depth + 1 };
  if (type === 'POP') return { ...trail, depth: Math.max(depth - 1, 1) };
  return trail;
}

/** One step back where that leads out of the settings, else the address to go to. */
export function settingsExit({ from, depth }: SettingsTrail): -1 | string {
  if (from === undefined) return '/';
  return depth <= 1 ? -1 : from;
}
