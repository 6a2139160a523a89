import type { Environment } from '@qd/contracts/workspace.ts';
import type { ApiClient } from '@qd/core/api/client.ts';
import { isApiErrorCode } from '@qd/core/api/errors.ts';
import { deepEqual } from '@qd/core/deepEqual.ts';

const SETUP_OPERATIONS = ['provision', 'resume', 'replace'];
const SETUP_STATES = ['provisioning', 'replacing'];

/** Whether the cloud server is on its way to running. */
export function isProvisioning(env: Environment | null | undefined): boolean {
  if (!env) return false;
  return env.pending_operation
    ? SETUP_OPERATIONS.includes(env.pending_operation.kind)
    : SETUP_STATES.includes(env.state);
}

/** Whether the service is doing something with the cloud server, so that its record soon changes. */
export function isChanging(env: Environment | null | undefined): boolean {
  return Boolean(env?.pending_operation) || SETUP_STATES.includes(env?.state ?? '');
}

export type EnvironmentLoader = ReturnType<typeof createEnvironmentLoader>;

/** Null when the workspace has no cloud server. */
type Answer = Environment | null;

/**
 * Asks for cloud servers. At start the workspace isn't known yet, but most often it is the one of the
 * last visit: its server is asked for at once, and the answer kept for the first `load`.
 */
export function createEnvironmentLoader(call: ApiClient['call']) {
  let early: { workspaceId: string; answer: Promise<Answer> } | undefined;
  let hasLoaded = false;
  let last: Answer | undefined;

  async function request(workspace_id: string): Promise<Answer> {
    try {
      return await call('lifecycle.GetEnvironment', { workspace_id });
    } catch (error) {
      if (isApiErrorCode(error, 'NOT_FOUND')) return null;
      throw error;
    }
  }

  function expect(workspaceId: string): void {
    if (hasLoaded || early) return;
    const answer = request(workspaceId);
    // Whoever takes the answer asks again after a failure.
    answer.catch(() => undefined);
    early = { workspaceId, answer };
  }

  async function loadEarly(workspaceId: string): Promise<Answer> {
    const expected = early;
    early = undefined;
    if (expected?.workspaceId !== workspaceId) return request(workspaceId);
    return expected.answer.catch(() => request(workspaceId));
  }

  /** What was known at the last visit, as if it had just been loaded. */
  function recall(env: Answer): void {
    last ??= env;
  }

  /** Gives the same object as before while nothing has changed. */
  async function load(workspaceId: string): Promise<Answer> {
    hasLoaded = true;
    const env = await loadEarly(workspaceId);
    if (last === undefined || !deepEqual(env, last)) last = env;
    return last;
  }

  return { expect, recall, load };
}
