import type { ProjectCommit } from '@qd/contracts/commit.ts';
import type { ProjectFileEntry } from '@qd/contracts/projectFiles.ts';
import { useEffect, useState } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { latestCommit } from '../commits/useLatestCommit.ts';

const LOOKUPS = 50;
/** How many run at once. */
const BATCH = 4;

type LastCommits = ReadonlyMap<string, ProjectCommit | null>;

const NONE: LastCommits = new Map();

/**
 * The last commit of each entry, by path; null where there is none. It is looked up for the first
 * entries only, a few at a time, so that a large folder costs the service little.
 */
export function useEntryLastCommits(
  projectId: string,
  entries: readonly ProjectFileEntry[],
): LastCommits {
  const { api } = useAppServices();
  // No file's name has a zero in it. As one text, a list that is made anew changes nothing.
  const wanted = entries
    .slice(0, LOOKUPS)
    .map(({ path }) => path)
    .join('\0');
  const [found, setFound] = useState({ wanted, commits: NONE });

  useEffect(() => {
    let isGone = false;
    async function lookUp(): Promise<void> {
      const paths = wanted === '' ? [] : wanted.split('\0');
      let commits = NONE;
      for (let start = 0; start < paths.length && !isGone; start += BATCH) {
        const answers = paths.slice(start, start + BATCH).map(async (path) => {
          const commit = await latestCommit(api, projectId, path).catch(() => null);
          return [path, commit] as const;
        });
        commits = new Map([...commits, ...(await Promise.all(answers))]);
        if (!isGone) setFound({ wanted, commits });
      }
    }
    void lookUp();
    return () => {
      isGone = true;
    };
  }, [api, projectId, wanted]);

  return found.wanted === wanted ? found.commits : NONE;
}
