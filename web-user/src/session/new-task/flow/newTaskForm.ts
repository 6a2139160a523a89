import { PERMISSION_MODES, type PermissionMode } from '@qd/contracts/config.ts';
import type { Project } from '@qd/contracts/project.ts';
import { isRecord } from '@qd/core/json.ts';
import type { HeldThread } from '#app/heldThreads.ts';
import { isEffortLevel, type NewTaskChoice } from '#models/model-choice/index.ts';
import { parseSourcePick } from '#models/model-choice/remembered/index.ts';

/** What a new task is to run with, as its page shows it. */
export interface NewTaskForm extends HeldForm {
  /** Unset without a project, and while its record isn't known. */
  project?: Project;
  /** The user wants a chat outside any project. */
  none: boolean;
  /** The path of the page on which the message was written. */
  home: string;
  /** The step by which the user has come there. */
  visit: string;
}

/** The part that a held chat keeps until it can be sent. */
export interface HeldForm {
  picked: NewTaskChoice;
  permission: PermissionMode;
  ultracode: boolean;
  /** The device on which the agent's tools run. */
  execMachineId?: string;
}

export function heldFormOf(form: HeldForm): NonNullable<HeldThread['form']> {
  const { picked, permission, ultracode, execMachineId } = form;
  return {
    picked,
    permission,
    ...(ultracode && { ultracode }),
    ...(execMachineId && { execMachineId }),
  };
}

/** Nothing without a valid agent and permission: both come with every held chat. */
export function parseHeldForm(value: HeldThread['form']): HeldForm | undefined {
  const { picked, permission, ultracode, execMachineId } = value ?? {};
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
