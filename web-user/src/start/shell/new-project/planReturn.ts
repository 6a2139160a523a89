import type { PlanAction } from '#app/workspace/index.ts';

/** How the page of a payment leads back to what the user wanted to do before. */
interface PlanReturn {
  plusResume?: PlanAction;
  plusIntent?: unknown;
}

const REPO = /^[a-z0-9][\w-]{0,38}\/(?!\.{1,2}$)[\w.-]{1,100}$/i;
const MAX_REPOS = 50;

/** Whether the user comes back to make a project, and of which repositories. */
export function projectToResume(state: unknown): { repos?: readonly string[] } | undefined {
  const { plusResume, plusIntent } = (state ?? {}) as PlanReturn;
  if (plusResume !== 'project') return undefined;
  const { kind, repos } = (plusIntent ?? {}) as { kind?: unknown; repos?: unknown };
  if (kind !== 'github.import' || !Array.isArray(repos)) return {};
  const names = repos.filter((name): name is string => typeof name === 'string' && REPO.test(name));
  return names.length > 0 ? { repos: [...new Set(names)].slice(0, MAX_REPOS) } : {};
}
