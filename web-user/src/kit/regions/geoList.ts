import type { ListGeosResponse } from '@qd/contracts/workspace.ts';

const LIFETIME_MS = 5 * 60_000;

interface CachedList {
  startedAt: number;
  answer: Promise<ListGeosResponse | null>;
}

let cached: CachedList | undefined;

/**
 * The list of regions that cloud servers can run in, asked for once in five minutes for the whole
 * page. Null when it can't be had; the next call tries again.
 */
export function cachedListGeos(
  load: () => Promise<ListGeosResponse>,
): Promise<ListGeosResponse | null> {
  if (cached && performance.now() - cached.startedAt < LIFETIME_MS) return cached.answer;

  const asked: CachedList = { startedAt: performance.now(), answer: load().catch(() => null) };
  cached = asked;
  void asked.answer.then((answer) => {
    if (!answer && cached === asked) cached = undefined;
  });
  return asked.answer;
}
