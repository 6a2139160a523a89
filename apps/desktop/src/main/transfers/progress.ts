const INTERVAL_MS = 100;

/**
 * Tells how far a transfer of `size` bytes is: ten times a second at most, and never that it is done,
 * which only its end can tell.
 */
export function followProgress(
  size: number,
  tell: (ratio: number) => void,
): (bytes: number) => void {
  let done = 0;
  let toldAt = 0;
  return (bytes) => {
    done += bytes;
    const now = performance.now();
    if (now - toldAt < INTERVAL_MS) return;
    toldAt = now;
    tell(Math.min(0.99, done / size));
  };
}
