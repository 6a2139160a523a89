/** What decides whether a message can go out now. */
export interface SendConditions {
  /** The session runs on a computer of the user, without the cloud server. */
  isLocal: boolean;
  /** The cloud server runs. */
  isReady: boolean;
  /** The service keeps the message until the plan is paid. */
  isPlanGated: boolean;
  /** An earlier message of the session waits for the server. */
  isWaiting: boolean;
  /** The server is on its way. */
  isComingUp: boolean;
}

/**
 *   send   the message goes out
 *   hold   it stays in the composer: one that waits is enough
 *   wake   it waits for the server, which is coming up
 *   vm     the user is asked to have the server started first
 */
export type SendVerdict = 'send' | 'hold' | 'wake' | 'vm';

export function sendGate(conditions: SendConditions): SendVerdict {
  const { isLocal, isReady, isPlanGated, isWaiting, isComingUp } = conditions;
  if (isLocal || isReady || isPlanGated) return 'send';
  if (isWaiting) return 'hold';
  return isComingUp ? 'wake' : 'vm';
}
