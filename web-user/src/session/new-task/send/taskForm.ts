import { PERMISSION_MODES, type PermissionMode } from '@qd/contracts/config.ts';
import { isRecord } from '@qd/core/json.ts';
import type { PendingTask } from '#app/tasks/index.ts';
import { isEffortLevel, type NewTaskChoice } from '#models/model-choice/index.ts';
import { parseSourcePick } from '#models/model-choice/remembered/index.ts';

/** What a task is to run with, as its page shows it. */
export interface TaskForm {
  picked: NewTaskChoice;
  permission: PermissionMode;
  ultracode: boolean;
  /** The device on which the agent's tools run. */
  execMachineId?: string;
}

/** Nothing without a valid agent and permission, which come with every task. */
export function parseTaskForm({
  picked,
  permission,
  ultracode,
  execMachineId,
}: PendingTask['form']): TaskForm | undefined {
  const mode = PERMISSION_MODES.find((known) => known === permission);
  if (!isRecord(picked) || typeof picked.harness !== 'string' || !mode) return undefined;
  const { harness, model, effort } = picked;
  return {
    picked: {
      harness,
      ...(typeof model === 'string' && { model }),
      ...(isEffortLevel(effort) && { effort }),
      ...parseSourcePick(picked),
    },
    permission: mode,
    ultracode: ultracode === true,
    ...(typeof execMachineId === 'string' && { execMachineId }),
  };
}
