import { environments } from '../operations/workspace.ts';
import type { ServiceState } from '../state.ts';

const WORKING_STATES: ReadonlySet<string> = new Set(['starting', 'running']);

/**
 * Brings the workspace's cloud server back from its sleep, unless another session works there.
 * Clients see it in the server's record until `wait` has settled. A server that doesn't run for
 * another reason is left as it is.
 */
export async function wakeServer(
  state: ServiceState,
  workspaceId: string | undefined,
  wait: () => Promise<void>,
): Promise<void> {
  const isAwake = [...state.sessions.values()].some(
    ({ session }) => session.workspace_id === workspaceId && WORKING_STATES.has(session.state),
  );
  if (isAwake) return;

  const servers = environments(state);
  const id = workspaceId ?? '';
  const server = servers.get(id);
  if (server?.state !== 'running') return wait();

  const started_at = new Date(state.now()).toISOString();
  const waking = { kind: 'resume', started_at };
  servers.set(id, { ...server, state: 'retained', pending_operation: waking });
  try {
    await wait();
  } finally {
    if (servers.get(id)?.pending_operation === waking) servers.set(id, server);
  }
}

/** After a restart nobody waits any more for a server that was waking up: it runs. */
export function finishWaking(state: ServiceState): void {
  for (const [id, { pending_operation, ...server }] of environments(state)) {
    if (pending_operation?.kind !== 'resume') continue;
    environments(state).set(id, { ...server, state: 'running' });
  }
}
