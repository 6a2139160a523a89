/*
 * Serves the accounts that a user has connected: what each lets agents do, and the GitHub
 * repositories it opens. Changes to a grant go through changeGrant, whose callback returns the
 * fields to change or throws to refuse. Repositories have a table of their own and point to their
 * grant by connector_ref. Operations on them start with githubGrantOf, which admits only active
 * GitHub grants.
 */
import type {
  ConnectorAccess,
  GithubRepo,
  ListConnectorCatalogResponse,
  ListConnectorsResponse,
  ListGithubReposResponse,
} from '@qd/contracts/connector.ts';
import { sampleGithubRepos } from '../agent/seeds/githubRepos.ts';
import { CONNECTORS } from '../connectors/catalog.ts';
import {
  accessOf,
  changeGrant,
  grantOf,
  grantsOf,
  providerOf,
  refusal,
  type KeptGrant,
} from '../connectors/grants.ts';
import { ServiceError, type OperationHandlers, type Owner, type Params } from '../operation.ts';
import { readFlag, readInteger, readText, requireText } from '../params.ts';
import { defineTable } from '../state.ts';

interface KeptRepo extends GithubRepo {
  connector_ref: string;
}

/** The repositories that each grant opens, by their full names in lower case. */
const githubRepos = defineTable<KeptRepo>('github-repos');

const USUAL_PAGE = 30;
const MAX_PAGE = 100;
/**
 * One to 100 ASCII letters, digits, underscores, dots or hyphens. The lookahead rules out '.' and
 * '..' as whole names, while '.github' passes. A slash can't occur, so the full name has just the
 * one that joins it to the owner.
 */
const REPO_NAME = /^(?!\.{1,2}$)[\w.-]{1,100}$/;

export const connectorHandlers = {
  'connector.ListConnectorCatalog': (): ListConnectorCatalogResponse => ({
    entries: CONNECTORS.map(({ scopes: _scopes, tools: _tools, ...entry }) => entry),
  }),

  'connector.ListGrants': (_params, context): ListConnectorsResponse => ({
    grants: grantsOf(context).map(
      ({ user_id: _user, revision: _revision, switches: _switches, ...grant }) => grant,
    ),
  }),

  'connector.GetConnectorAccess': (params, context): ConnectorAccess =>
    accessOf(grantOf(params, context)),

  'connector.SetConnectorTool'(params, context): ConnectorAccess {
    const id = requireText(params, 'tool_id');
    // A request that doesn't say `enabled` switches the tool off.
    const enabled = readFlag(params, 'enabled') ?? false;
    const changed = changeGrant(params, context, (grant) => {
      // The account's status comes before the tool, so an account that isn't active gets
      // 'needs_reauth' whichever tool is named.
      if (grant.status !== 'active') throw refusal('needs_reauth');
      const tool = accessOf(grant).tools.find((known) => known.id === id);
      if (!tool) throw new ServiceError('NOT_FOUND');
      if (!tool.mutable || !tool.granted) throw refusal('tool_not_mutable');
      // Spreading the earlier switches keeps the choices made for other tools.
      return { switches: { ...grant.switches, [id]: enabled } };
    });
    return accessOf(changed);
  },

  'connector.Revoke'(params, context): void {
    changeGrant(params, context, () => ({ status: 'revoked' }));
  },

  'connector.ListGithubRepos'(params, context): ListGithubReposResponse {
    const { connector_ref } = githubGrantOf(params, context);
    const owner = readText(params, 'owner');
    const wanted = (readText(params, 'q') ?? '').trim().toLowerCase();
    // Out of range values are moved into the range, not refused: 0 becomes 1, 500 becomes 100, and
    // a missing limit is 30.
    const limit = Math.min(Math.max(readInteger(params, 'limit') ?? USUAL_PAGE, 1), MAX_PAGE);
    const start = Math.max(readInteger(params, 'cursor') ?? 0, 0);

    // Kept apart from the filtered list because `owners` has to name every owner of the account,
    // even while the user filters by one.
    const all = [...githubRepos(context.state).values()].filter(
      (repo) => repo.connector_ref === connector_ref,
    );
    // A missing owner compares each repository with itself, and an empty search text is part of
    // every name, so both filters then let everything pass. The latest push comes first, and
    // repositories without a push time come last.
    const found = all
      .filter((repo) => repo.owner === (owner ?? repo.owner))
      .filter(({ full_name }) => full_name.toLowerCase().includes(wanted))
      .toSorted((a, b) => (b.pushed_at ?? '').localeCompare(a.pushed_at ?? ''));
    // The cursor is an offset into the filtered list. With 70 found and a limit of 30, pages start
    // at 0, 30 and 60; the last has no next_cursor, as 90 isn't below 70.
    const end = start + limit;
    return {
      repos: found.slice(start, end).map(shownRepo),
      owners: [...new Set(all.map((repo) => repo.owner))],
      next_cursor: end < found.length ? String(end) : undefined,
      total: found.length,
    };
  },

  'connector.CreateGithubRepo'(params, context): GithubRepo {
    const grant = githubGrantOf(params, context);
    const name = requireText(params, 'name');
    const owner = requireText(params, 'owner');
    if (!REPO_NAME.test(name)) {
      throw new ServiceError('INVALID_ARGUMENT', undefined, { field: 'name' });
    }
    const owners = grant.installations?.map(({ account_login }) => account_login) ?? [];
    // The owner must be the connected account or one of its installations, in exactly the same
    // spelling.
    if (![grant.account_login, ...owners].includes(owner)) throw new ServiceError('FORBIDDEN');
    const full_name = `${owner}/${name}`;
    // The keys are in lower case, so 'Acme/Site' and 'acme/site' clash. The table isn't divided by
    // grant: a name held through another grant is taken too.
    if (githubRepos(context.state).has(full_name.toLowerCase())) throw new ServiceError('CONFLICT');
    const repo = {
      full_name,
      owner,
      name,
      private: readFlag(params, 'private') ?? false,
      pushed_at: new Date(context.state.now()).toISOString(),
    };
    addGithubRepo(context, grant.connector_ref, repo);
    return repo;
  },
} satisfies OperationHandlers;

/** What a GitHub account holds that somebody connects for the first time. */
export function fillGithubAccount(owner: Owner, login: string): void {
  const grant = grantsOf(owner, 'github').find(({ account_login }) => account_login === login);
  const repos = [...githubRepos(owner.state).values()];
  // One repository of this login is enough to stop, so a second call adds nothing.
  if (!grant || repos.some((repo) => repo.owner === login)) return;
  for (const repo of sampleGithubRepos(owner.state.now()).slice(0, USUAL_PAGE)) {
    const full_name = `${login}/${repo.name}`;
    addGithubRepo(owner, grant.connector_ref, { ...repo, owner: login, full_name });
  }
}

export function addGithubRepo(
  { state }: Pick<Owner, 'state'>,
  connector_ref: string,
  repo: GithubRepo,
): void {
  // An entry with the same key is replaced, along with the grant it belongs to. A caller that
  // mustn't overwrite has to check beforehand, as CreateGithubRepo does.
  githubRepos(state).set(repo.full_name.toLowerCase(), { ...repo, connector_ref });
}

/** The repository that a project's source names, as far as the user's GitHub account opens it. */
export function githubRepoOf(source: Params, owner: Owner): GithubRepo {
  const { connector_ref } = githubGrantOf(source, owner);
  const name = requireText(source, 'repo_full_name').toLowerCase();
  const repo = githubRepos(owner.state).get(name);
  // The optional chaining covers unknown names as well: they end in the same NOT_FOUND as a
  // repository of another grant.
  if (repo?.connector_ref !== connector_ref) throw new ServiceError('NOT_FOUND');
  return shownRepo(repo);
}

/**
 * A grant of another provider counts as not found, whereas a GitHub grant that isn't active is
 * FORBIDDEN.
 */
function githubGrantOf(params: Params, context: Owner): KeptGrant {
  const grant = grantOf(params, context);
  if (providerOf(grant) !== 'github') throw new ServiceError('NOT_FOUND');
  if (grant.status !== 'active') throw new ServiceError('FORBIDDEN');
  return grant;
}

function shownRepo({ connector_ref: _ref, ...repo }: KeptRepo): GithubRepo {
  return repo;
}
