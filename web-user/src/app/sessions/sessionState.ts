import type { Session, SessionState } from '@qd/contracts/session.ts';
import type { TextPair } from '@qd/core/text.ts';

/** A run is under way or about to begin. */
export const activeRunStates: readonly SessionState[] = [
  'queued',
  'starting',
  'running',
  'waiting',
];

const liveStates: readonly SessionState[] = ['idle', 'suspended', ...activeRunStates];
const busyStates: readonly SessionState[] = ['starting', 'running', 'waiting'];

/** It can't go on without the user. */
export const statesInNeed: readonly SessionState[] = ['waiting', 'paused'];

export function needsUser({ state }: Pick<Session, 'state'>): boolean {
  return statesInNeed.includes(state);
}

/** The session takes messages. */
export function isSessionLive(state: SessionState): boolean {
  return liveStates.includes(state);
}

/** A turn is under way that the user can stop. */
export function isSessionBusy(state: SessionState): boolean {
  return busyStates.includes(state);
}

export const readOnlyTexts = {
  remoteLocal: {
    zh: '在本机客户端运行，这里只能查看',
    en: 'Running in the app on this computer. View only here',
  },
  remoteOther: {
    zh: '会话在另一端运行，这里只能查看',
    en: 'This session is running elsewhere. View only here',
  },
  archived: { zh: '会话已归档', en: 'Session archived' },
  deleted: { zh: '会话已删除', en: 'Session deleted' },
} satisfies Record<string, TextPair>;

/** Why a session that isn't live takes no messages. The caller knows what to say of a paused one. */
export function readOnlyReasonText(
  { state, control_side }: Pick<Session, 'state' | 'control_side'>,
  paused: TextPair,
): TextPair {
  switch (state) {
    case 'paused':
      return paused;
    case 'remote':
      return control_side === 'local' ? readOnlyTexts.remoteLocal : readOnlyTexts.remoteOther;
    case 'archived':
      return readOnlyTexts.archived;
    default:
      return readOnlyTexts.deleted;
  }
}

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
