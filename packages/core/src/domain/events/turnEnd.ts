/** The status events that end a turn. */
const TURN_END_STATUSES = [
  'turn_completed',
  'turn_stopped',
  'run_interrupted',
  'run_failed',
] as const;
export type TurnEndStatus = (typeof TURN_END_STATUSES)[number];

export function isTurnEndStatus(status: unknown): status is TurnEndStatus {
  return (TURN_END_STATUSES as readonly unknown[]).includes(status);
}

/** How a turn ended: `steer` by a newer message, `pause` because the device went offline. */
export type TurnEnd = 'done' | 'stop' | 'fail' | 'interrupt' | 'steer' | 'pause';

/** Whether the user stopped the turn by a new message. The work goes on in a continued turn. */
export function isSteeredStop({ status, reason }: { status?: string; reason?: string }): boolean {
  return status === 'turn_stopped' && reason === 'steered';
}

/** Whether the turn waits for its device, and may go on. Only another end can follow in the same turn. */
export function isPausedStop({ status, reason }: { status?: string; reason?: string }): boolean {
  return status === 'turn_stopped' && reason === 'helper_offline';
}
