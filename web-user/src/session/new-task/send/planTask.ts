import type { Project } from '@qd/contracts/project.ts';
import { ZhEnError } from '@qd/core/api/errors.ts';
import { selectModelChoices } from '@qd/core/stores/account.ts';
import { withTimeout } from '@qd/core/timeout.ts';
import type { AppServices } from '#app/appServices.ts';
import { randomUuid } from '#app/platform/auth/deviceId.ts';
import type { OpenPlace, PendingTask } from '#app/tasks/index.ts';
import { listMachinesCached } from '#computer/machines/index.ts';
import { sharedScheduler } from '#kit/page/sharedScheduler.ts';
import { sameSource } from '#models/model-choice/index.ts';
import { saveLastNewTaskChoice } from '#models/model-choice/remembered/index.ts';
import { newTaskPageTexts as texts } from '../newTaskPageTexts.ts';
import { newSessionPrefsStoreOf } from '../selection/index.ts';
import { buildCreateSessionRequest } from './createSessionRequest.ts';
import { resolveCreateEffort, resolveCreateSource } from './createSource.ts';
import { findPlace } from './findPlace.ts';
import type { TaskSender } from './sendTask.ts';
import { parseTaskForm, type TaskForm } from './taskForm.ts';

/** A message doesn't wait longer than that to learn on which source it could run. */
const SOURCE_WAIT_MS = 1_500;

/** What the service is to be asked for. Fails with the reason when the task can't run as it was sent. */
export async function planTask(
  sender: TaskSender,
  { form: sent, openPlace, ...task }: PendingTask,
): Promise<Partial<PendingTask>> {
  const { app, user } = sender;
  const chosen = parseTaskForm(sent);
  if (!chosen) throw new ZhEnError(texts.hostUnavailable);
  const place = openPlace
    ? await settlePlace(sender, chosen, openPlace)
    : { group: task.group, runsHere: task.runsHere, form: chosen };
  const { group, runsHere = false, form } = place;
  const project = group ? await findProject(sender, group) : undefined;

  const { picked } = form;
  const choices = await choicesInTime(app.account, picked.harness);
  const source = resolveCreateSource({ picked, choices, fillDefault: !runsHere });
  const isPicked =
    picked.source && sameSource({ ...picked, source: picked.source }, source) ? source : undefined;
  const { harness, model, effort } = picked;
  saveLastNewTaskChoice(user.user_id, { harness, model, effort, ...isPicked });
  const request = buildCreateSessionRequest({
    form,
    project,
    source,
    effort: resolveCreateEffort({ picked, choices }),
    runLocation: runsHere ? 'local' : 'cloud',
  });
  return {
    ...place,
    form: { ...form },
    openPlace: undefined,
    creation: { key: randomUuid(), request },
  };
}

async function settlePlace(sender: TaskSender, form: TaskForm, openPlace: OpenPlace) {
  const { app, user, workspaceId, here } = sender;
  const [machines, projects, last] = await Promise.all([
    listMachinesCached(app.api, workspaceId),
    listProjects(sender),
    openPlace.last ?? newSessionPrefsStoreOf(app.platform.storage).read(user.user_id),
  ]);
  const { harness } = form.picked;
  const context = { here, features: user.features, machines, projects, harness };
  return findPlace(context, { ...openPlace, last }, form);
}

async function findProject(sender: TaskSender, id: string): Promise<Project> {
  const project = (await listProjects(sender)).find(({ project_id }) => project_id === id);
  if (!project) throw new ZhEnError(texts.folderUnavailable);
  return project;
}

async function listProjects({ sync }: TaskSender): Promise<readonly Project[]> {
  if (!sync.data.getState().hasProjects) await sync.reloadProjects();
  const { hasProjects, projects, projectsError } = sync.data.getState();
  if (!hasProjects) throw projectsError;
  return projects;
}

async function choicesInTime(account: AppServices['account'], harness: string) {
  const known = selectModelChoices(harness)(account.store.getState());
  if (known) return known;
  return withTimeout(
    sharedScheduler(),
    account.ensureChoices(harness),
    SOURCE_WAIT_MS,
    () => new Error('choices timeout'),
  ).catch(() => undefined);
}
