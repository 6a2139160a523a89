/** Whether a moment lies less than `ms` back. A later one than now is of a clock that was set back since. */
export function isRecent(at: number | undefined, ms: number, now = Date.now()): boolean {
  return at !== undefined && at <= now && now - at < ms;
}
