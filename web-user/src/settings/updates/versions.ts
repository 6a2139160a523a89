/** Whether version `a` is newer than `b`. A prerelease is older than its release. */
export function isNewerVersion(a: string, b: string): boolean {
  const [newer, older] = [partsOf(a), partsOf(b)];
  const main = comparePieces(newer.main, older.main, (x, y) => Number(x) - Number(y));
  // The prerelease matters only between equal main numbers.
  if (main !== 0) return main > 0;
  if (newer.prerelease === older.prerelease) return false;
  // Exactly one has a prerelease here, and the one without is newer: 1.2.0 beats 1.2.0-beta.3.
  if (!newer.prerelease || !older.prerelease) return !newer.prerelease;
  return (
    comparePieces(newer.prerelease.split('.'), older.prerelease.split('.'), comparePrerelease) > 0
  );
}

function partsOf(version: string): { main: string[]; prerelease?: string } {
  const [main = '', prerelease] = version.replace(/^v/, '').split('-');
  // Pieces that are no number become zero, so comparing them can't yield NaN.
  return { main: main.split('.').map((piece) => String(Number(piece) || 0)), prerelease };
}

/** The first difference decides. A missing piece is a zero. */
function comparePieces(
  a: readonly string[],
  b: readonly string[],
  compare: (a: string, b: string) => number,
): number {
  for (let index = 0; index < Math.max(a.length, b.length); index += 1) {
    const difference = compare(a[index] ?? '0', b[index] ?? '0');
    if (difference !== 0) return difference;
  }
  return 0;
}

function comparePrerelease(a: string, b: string): number {
  // Compared as text, "10" would come before "9", and beta.10 would look older than beta.9.
  if (/^\d+$/.test(a) && /^\d+$/.test(b)) return Number(a) - Number(b);
  if (a === b) return 0;
  // Other pieces go by text order, so "rc" comes after "beta".
  return a > b ? 1 : -1;
}
