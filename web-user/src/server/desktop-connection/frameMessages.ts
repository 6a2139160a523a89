import { isRecord } from '@qd/core/json.ts';

// What the desktop's page posts to the window around it. Any window may post anything, so only what
// is understood is taken.

export interface DesktopPageTrouble {
  state: 'unavailable' | 'reauth' | 'limited';
  /** The HTTP status behind it. */
  status?: number;
  reason?: string;
  /** Reported by the streaming software rather than by the page. */
  isIdle?: true;
}

const STATES = ['unavailable', 'reauth', 'limited'] as const;
const REASON = /^[a-z0-9_]{1,64}$/;

export function parseConnectionState(data: unknown): string | undefined {
  if (!isRecord(data) || data.qd !== undefined || data.action !== 'connection_state') {
    return undefined;
  }
  return typeof data.value === 'string' ? data.value : undefined;
}

export function parseDesktopMessage(data: unknown): DesktopPageTrouble | undefined {
  if (!isRecord(data)) return undefined;
  if (data.qd === undefined && data.action === 'idle_session_timeout') {
    return { state: 'unavailable', isIdle: true };
  }
  const state = data.qd === 'desktop' && STATES.find((known) => known === data.state);
  if (!state) return undefined;
  const { status, reason } = data;
  return {
    state,
    ...(Number.isInteger(status) && { status: status as number }),
    ...(typeof reason === 'string' && REASON.test(reason) && { reason }),
  };
}

/** The user has pressed the keys that lead out of the desktop. */
export function isKeyboardLeft(data: unknown): boolean {
  return isRecord(data) && data.qd === 'desktop' && data.action === 'leave_keyboard';
}

/** Another view has taken control. */
export function isControlConflict({ state, status }: DesktopPageTrouble): boolean {
  return state === 'limited' && status === 409;
}

/** The address as far as a frame may load it. */
export function safeDeskUrl(url: string): string {
  const protocol = URL.parse(url)?.protocol;
  return protocol === 'https:' || protocol === 'http:' ? url : 'about:blank';
}
