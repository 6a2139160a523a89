/**
 * Orders version strings by their three numbers and then by their pre-release part, while build
 * data after `+` is matched but not captured. Fifteen digits at most keep each number exact.
 */
const VERSION =
  /^v?(0|[1-9]\d{0,14})\.(0|[1-9]\d{0,14})\.(0|[1-9]\d{0,14})(?:-([\dA-Za-z-]+(?:\.[\dA-Za-z-]+)*))?(?:\+[\dA-Za-z-]+(?:\.[\dA-Za-z-]+)*)?$/;

/** Negative: `a` is the older one. Undefined: one of them is no version. */
export function compareVersions(a: string, b: string): number | undefined {
  // Drops the whole match and keeps four groups. Without a match the list is empty, which the
  // length check below relies on.
  const [, ...own] = VERSION.exec(a.trim()) ?? [];
  const [, ...other] = VERSION.exec(b.trim()) ?? [];
  if (own.length === 0 || other.length === 0) return undefined;

  for (const part of [0, 1, 2]) {
    const difference = Number(own[part]) - Number(other[part]);
    if (difference !== 0) return difference;
  }
  return comparePreReleases(own[3], other[3]);
}

/**
 * False also when either version can't be read.
 */
export function isNewer(version: string, than: string): boolean {
  return (compareVersions(version, than) ?? 0) > 0;
}

function comparePreReleases(a: string | undefined, b: string | undefined): number {
  // A release comes after its pre-releases: 1.2.3 beside 1.2.3-rc.1 gives 1 - 0 = 1.
  if (a === undefined || b === undefined) return Number(a === undefined) - Number(b === undefined);
  const own = a.split('.');
  const other = b.split('.');
  for (let index = 0; index < Math.min(own.length, other.length); index += 1) {
    const difference = compareIdentifiers(own[index]!, other[index]!);
    if (difference !== 0) return difference;
  }
  // With equal beginnings the longer one is newer: `beta` beside `beta.1` gives -1.
  return own.length - other.length;
}

/** Numbers come before words. */
function compareIdentifiers(a: string, b: string): number {
  const isNumber = (identifier: string) => /^\d+$/.test(identifier);
  if (isNumber(a) && isNumber(b)) return Number(a) - Number(b);
  if (isNumber(a) !== isNumber(b)) return isNumber(a) ? -1 : 1;
  return a === b ? 0 : a < b ? -1 : 1;
}
