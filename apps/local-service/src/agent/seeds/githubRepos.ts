/*
 * Crosses 19 topics with 5 kinds into 95 sample repositories whose push dates are counted back
 * from the time passed in.
 */
import type { GithubRepo } from '@qd/contracts/connector.ts';

const DAY_MS = 24 * 60 * 60_000;
const TOPICS = [
  ...['tea', 'price', 'old', 'order', 'stock', 'garden', 'trail', 'recipe', 'photo', 'letter'],
  ...['tax', 'news', 'map', 'bird', 'lake', 'booking', 'delivery', 'supplier', 'warehouse'],
];
const KINDS = ['shop', 'list', 'notes', 'api', 'site'];
const LANGUAGES = ['TypeScript', 'JavaScript', 'Markdown', 'Python', 'HTML'];

/** Enough repositories for several pages: most are the user's, the last ones their company's. */
export function sampleGithubRepos(nowMs: number): GithubRepo[] {
  return TOPICS.flatMap((topic, row) =>
    KINDS.map((kind, column) => {
      const name = `${topic}-${kind}`;
      const owner = row < 13 ? 'lin-mei' : 'lakeside-tea';
      // Each repository was pushed one day before the previous one, so the list runs from newest
      // to oldest: row 2, column 3 gives 1 + 10 + 3 = 14 days before nowMs.
      const pushedAt = new Date(nowMs - (1 + row * KINDS.length + column) * DAY_MS);
      return {
        ...{ full_name: `${owner}/${name}`, owner, name, private: column % 2 === 0 },
        ...{ language: LANGUAGES[column], pushed_at: pushedAt.toISOString() },
      };
    }),
  );
}
