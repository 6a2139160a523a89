import type { TurnEndReasons, TurnEndStatus } from '@qd/contracts/events.ts';
import { lookUp } from '../../lookUp.ts';

/** How a turn ended: `steer` by a newer message, `pause` because the device went offline. */
export type TurnEnd = 'done' | 'stop' | 'fail' | 'interrupt' | 'steer' | 'pause';

const TURN_ENDS: Readonly<Record<TurnEndStatus, TurnEnd>> = {
  turn_completed: 'done',
  turn_stopped: 'stop',
  run_failed: 'fail',
  run_interrupted: 'interrupt',
};
const STOPS: Readonly<Record<TurnEndReasons['turn_stopped'], TurnEnd>> = {
  user_stopped: 'stop',
  steered: 'steer',
  helper_offline: 'pause',
  machine_revoked: 'stop',
  runner_upgrade: 'stop',
  shutdown: 'stop',
};

interface Ending {
  status?: string;
  reason?: string;
}

/** Nothing for a status that ends no turn. */
export function turnEndOf({ status, reason }: Ending): TurnEnd | undefined {
  const stop = status === 'turn_stopped' ? lookUp(STOPS, reason) : undefined;
  return stop ?? lookUp(TURN_ENDS, status);
}

export function isTurnEndStatus(status: unknown): status is TurnEndStatus {
  return lookUp(TURN_ENDS, status) !== undefined;
}

/** Whether the user stopped the turn by a new message. The work goes on in a continued turn. */
export function isSteeredStop(ending: Ending): boolean {
  return turnEndOf(ending) === 'steer';
}

/** Whether the turn waits for its device, and may go on. Only another end can follow in the same turn. */
export function isPausedStop(ending: Ending): boolean {
  return turnEndOf(ending) === 'pause';
}
