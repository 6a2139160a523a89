import type { ConnectorGrant, GithubRepo } from '@qd/contracts/connector.ts';
import { relativeTime } from '#app/sessions/index.ts';
import type { Translate } from '#kit/text/useT.ts';

/** Stands for the repositories of all owners. */
export const ALL_OWNERS = 'all';

/** Where GitHub lets the user choose what the app may see. */
const INSTALLATIONS_PAGE = 'https://github.com/settings/installations';

export interface RepoFilter {
  owner: string;
  q: string;
}

export function filterRepos(
  repos: readonly GithubRepo[],
  { owner, q }: RepoFilter,
): readonly GithubRepo[] {
  const wanted = q.trim().toLowerCase();
  return repos.filter(
    (repo) =>
      (owner === ALL_OWNERS || repoOwner(repo).toLowerCase() === owner.toLowerCase()) &&
      repo.full_name.toLowerCase().includes(wanted),
  );
}

export function repoOwner({ owner, full_name }: Pick<GithubRepo, 'owner' | 'full_name'>): string {
  return owner || splitFullName(full_name).owner;
}

/** What the list says of a repository beside its name. */
export function repoMeta({ language, pushed_at }: GithubRepo, t: Translate): string {
  return [language, t(relativeTime(pushed_at))].filter(Boolean).join(' · ');
}

/** The page on which the user lets the app see more repositories. */
export function repoAccessUrl({ installations = [] }: ConnectorGrant, owner: string): string {
  const installation =
    installations.find(({ account_login }) => account_login === owner) ?? installations[0];
  return installation?.manage_url || INSTALLATIONS_PAGE;
}

/** What a grant itself tells of its repositories, for a service that can't list them. */
export function reposOfScope({ scope = [] }: ConnectorGrant) {
  const repos = scope.map((full_name) => ({
    full_name,
    ...splitFullName(full_name),
    private: true,
  }));
  return { repos, owners: [...new Set(repos.map(({ owner }) => owner))].filter(Boolean) };
}

function splitFullName(fullName: string): Pick<GithubRepo, 'owner' | 'name'> {
  const slash = fullName.indexOf('/');
  return { owner: fullName.slice(0, Math.max(slash, 0)), name: fullName.slice(slash + 1) };
}
