import { ZhEnError } from '@qd/core/api/errors.ts';
import type { OpenPlace, PendingTask } from '#app/tasks/index.ts';
import { sendBlockText } from '../newTaskPageTexts.ts';
import {
  defaultHost,
  isOnThisComputer,
  resolveHost,
  sendCheck,
  type SelectionContext,
} from '../selection/index.ts';
import type { TaskForm } from './taskForm.ts';

/**
 * The place of a task that was sent before its page knew the lists: the project that stood there, and
 * where its tasks run. Fails with the reason when that can't be now.
 */
export function findPlace(
  context: SelectionContext,
  { entry, last = {} }: OpenPlace,
  form: TaskForm,
): Pick<PendingTask, 'group' | 'runsHere'> & { form: TaskForm } {
  const projectId = entry === undefined ? (last.projectId ?? null) : entry;
  const host = entry ? defaultHost(context, entry) : resolveHost(context, last.host, projectId);
  const check = sendCheck(context, { host, projectId });
  if (!check.ok) throw new ZhEnError(sendBlockText(check, isOnThisComputer(context, projectId)));
  const runsHere = host === 'local';
  return {
    group: projectId ?? '',
    runsHere,
    form: {
      ...form,
      // What the user allowed in the cloud doesn't hold on their computer.
      ...(runsHere && { permission: 'ask' }),
      ...(!runsHere && host !== 'cloud' && { execMachineId: host }),
    },
  };
}
