import type { Session, SessionState } from '@qd/contracts/session.ts';

/** A run is under way or about to begin. */
export const activeRunStates: readonly SessionState[] = [
  'queued',
  'starting',
  'running',
  'waiting',
];

/** No turn is running, and messages may be edited. */
export function isQuiet({ state }: Pick<Session, 'state'>): boolean {
  return state === 'idle' || state === 'suspended' || state === 'paused';
}

type Controlled = Pick<Session, 'state' | 'control_side'>;

/** Nothing runs, and the session is the cloud server's to run. */
export function isCloudSessionIdle({ state, control_side }: Controlled): boolean {
  return control_side !== 'local' && (state === 'idle' || state === 'suspended');
}

export function isCloudSessionRunning({ state, control_side }: Controlled): boolean {
  return control_side !== 'local' && ['running', 'starting', 'waiting'].includes(state);
}

export function isCloudSessionLive(session: Controlled): boolean {
  return isCloudSessionIdle(session) || isCloudSessionRunning(session);
}

/** On which side a session or project lives. */
export function sessionSide({
  run_location,
  local_origin,
  cloud_attach,
}: Pick<Session, 'run_location' | 'local_origin' | 'cloud_attach'>): 'local' | 'cloud' {
  return run_location === 'local' || local_origin || cloud_attach ? 'local' : 'cloud';
}

/** Whether lists of sessions show it. */
export function isListedSession({
  state,
  surface,
  kind,
}: Pick<Session, 'state' | 'surface' | 'kind'>): boolean {
  const isGone = state === 'archived' || state === 'deleted';
  return !isGone && surface !== 'assistant' && kind !== 'system_repair';
}
