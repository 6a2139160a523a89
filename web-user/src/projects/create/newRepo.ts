import type { ConnectorGrant, GithubRepo } from '@qd/contracts/connector.ts';
import { isApiErrorCode, ZhEnError } from '@qd/core/api/errors.ts';
import { cloudTexts as texts } from './texts.ts';

/** What a project is called when the user gives it no name. */
export const DEFAULT_NAME = 'my-app';
export const NAME_MAX_LENGTH = 64;

const REPO_NAME_MAX = 100;
const ATTEMPTS = 20;

/** A project's name as a repository can have it. Nothing may be left of it. */
export function projectSlug(name: string): string {
  return name
    .trim()
    .toLowerCase()
    .replace(/[^a-z0-9._-]+/g, '-')
    .replace(/^-+|-+$/g, '');
}

/** The account that a new repository belongs to. */
export function repoOwnerOf({ account_login, installations = [] }: ConnectorGrant): string {
  return account_login || installations[0]?.account_login || '';
}

/** The name for the nth try: `shop`, `shop-2`, `shop-3`. */
export function numberedName(name: string, attempt: number): string {
  if (attempt <= 1) return name;
  const suffix = `-${attempt}`;
  return name.slice(0, REPO_NAME_MAX - suffix.length).replace(/[._-]+$/, '') + suffix;
}

/** Creates the repository under the first name that isn't taken. */
export async function createRepoWithFreeName(
  create: (name: string) => Promise<GithubRepo>,
  name: string,
): Promise<GithubRepo> {
  for (let attempt = 1; ; attempt += 1) {
    try {
      return await create(numberedName(name, attempt));
    } catch (error) {
      if (attempt === ATTEMPTS || !isApiErrorCode(error, 'CONFLICT')) throw repoError(error);
    }
  }
}

/** The refusals that mean something else for a repository than elsewhere. */
function repoError(error: unknown): unknown {
  const text =
    (isApiErrorCode(error, 'FORBIDDEN') && texts.repoForbidden) ||
    (isApiErrorCode(error, 'CONFLICT') && texts.repoConflict) ||
    (isApiErrorCode(error, 'NOT_IMPLEMENTED') && texts.repoCreateSoon);
  return text ? new ZhEnError(text, { cause: error }) : error;
}
