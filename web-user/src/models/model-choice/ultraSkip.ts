// Whoever turned on the strongest effort and wants no more questions isn't asked again for that
// task. The new-task page has no task yet: its answer holds until the page is loaded again.

const KEY_PREFIX = 'qd.ultraSkip:';

const skipped = new Set<string>();

export function ultraSkipped(taskKey = ''): boolean {
  if (skipped.has(taskKey)) return true;
  if (!taskKey) return false;
  try {
    return sessionStorage.getItem(KEY_PREFIX + taskKey) === '1';
  } catch {
    // A page without storage has it in memory alone.
    return false;
  }
}

export function rememberUltraSkip(taskKey = ''): void {
  skipped.add(taskKey);
  if (!taskKey) return;
  try {
    sessionStorage.setItem(KEY_PREFIX + taskKey, '1');
  } catch {
    // It is asked again after a reload, and that is all.
  }
}
