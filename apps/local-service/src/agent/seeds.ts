/*
 * Writes the sample data into a service's state and creates the git repositories behind its
 * projects. Projects go in first, because the environment definitions look theirs up to note its
 * last setup. Sessions follow with a history recorded from their exchanges, and some with queued
 * messages. The repositories come last and are made side by side, so the folders are complete only
 * when the returned promise resolves. Ages are counted back from `state.now()`, which keeps the
 * samples equally old whenever the service is filled.
 */
import path from 'node:path';
import type { ServiceState, Workspace } from '../state.ts';
import { setupRuns } from '../environment/setupRuns.ts';
import { envDefinitions } from '../operations/environments.ts';
import { execRecords } from '../machines/execRecords.ts';
import { projectReplicas } from '../operations/machines.ts';
import { projectUploads } from '../operations/projectUploads.ts';
import { secrets } from '../operations/secrets.ts';
import { addedCommands } from '../operations/slashCommands.ts';
import { syncSettings } from '../operations/sync.ts';
import { queuedMessages } from './queues.ts';
import { scheduleRuns, schedules } from './schedules.ts';
import { ARCHIVED_SESSIONS } from './seeds/archivedSessions.ts';
import { SAMPLE_ENV_DEFINITIONS, sampleSetupRuns, setupIdOf } from './seeds/environments.ts';
import { sampleExecRecords } from './seeds/execRecords.ts';
import { FAMILY_SESSIONS } from './seeds/familySessions.ts';
import { SAMPLE_PROJECTS, SAMPLE_UPLOAD } from './seeds/projects.ts';
import { recordHistory } from './seeds/record.ts';
import { createRepository } from './seeds/repository.ts';
import { sampleSchedules } from './seeds/schedules.ts';
import { SAMPLE_SESSIONS } from './seeds/sessions.ts';
import { sampleSecrets, sampleSyncSettings } from './seeds/settings.ts';
import { SAMPLE_COMMANDS } from './seeds/slashCommands.ts';
import { specialSessions } from './seeds/specialSessions.ts';

const HOUR_MS = 60 * 60_000;
const DAY_MS = 24 * HOUR_MS;

export interface SeedOptions {
  /** Whose the projects and sessions are. */
  workspace: Workspace;
  /** The projects' folders are made in it. */
  folder: string;
}

/** Fills a new service with projects, each a real repository, and with sessions of all kinds. */
export async function seedState(
  state: ServiceState,
  { workspace: { workspace_id, user_id }, folder }: SeedOptions,
): Promise<void> {
  for (const [index, project] of SAMPLE_PROJECTS.entries()) {
    const { id, name, dir, sources, fields, replicas = [] } = project;
    // Spreads the projects over different days: the first is 20 days old, the fourth 23.
    const createdAt = new Date(state.now() - (20 + index) * DAY_MS).toISOString();
    // The sample's own `fields` are spread last, so they win over the defaults, the times and even
    // `env_status`.
    state.projects.set(id, {
      project_id: id,
      workspace_id,
      name,
      dir,
      localDir: path.join(folder, dir),
      sources,
      state: 'ready',
      run_location: 'cloud',
      // What lives only on a computer has no environment on the cloud server.
      ...(fields?.run_location !== 'local' && { env_status: 'published' }),
      created_at: createdAt,
      updated_at: createdAt,
      ...fields,
    });
    // A project without replicas gets no entry at all, not an empty list.
    if (replicas.length > 0) projectReplicas(state).set(id, replicas);
  }
  for (const record of sampleExecRecords(state.now())) {
    execRecords(state).set(record.record_id, record);
  }
  for (const [id, settings] of sampleSyncSettings(user_id)) syncSettings(state).set(id, settings);
  for (const secret of sampleSecrets(workspace_id)) secrets(state).set(secret.secret_id, secret);
  const scheduled = sampleSchedules(state.now());
  for (const task of scheduled.tasks) schedules(state).set(task.task_id, task);
  for (const run of scheduled.runs) scheduleRuns(state).set(run.run_id, run);
  // Besides storing the definition, this points its project at its last setup. The project must be
  // among the samples stored above, or the assignment throws.
  for (const definition of SAMPLE_ENV_DEFINITIONS) {
    const { env_definition_id, project_id } = definition;
    envDefinitions(state).set(env_definition_id, definition);
    state.projects.get(project_id)!.setup_execution_id = setupIdOf(project_id);
  }
  // These runs get their ids from `setupIdOf` too, so the ids set on the projects above lead to
  // them.
  for (const run of sampleSetupRuns(state.now())) setupRuns(state).set(run.execution_id, run);
  projectUploads(state).set(SAMPLE_UPLOAD.upload_id, SAMPLE_UPLOAD);
  for (const command of SAMPLE_COMMANDS) {
    // The key is the machine's id, or the project's if there is no machine, then the name, as in
    // `p_tea_shop/check`. Commands of the same name thus stay apart when they belong to different
    // machines or projects.
    const id = [command.machine_id ?? command.project_id, command.name].join('/');
    addedCommands(state).set(id, { ...command, workspace_id });
  }
  for (const { id, title, hoursAgo, fields, exchanges, queue = [] } of [
    ...SAMPLE_SESSIONS,
    ...FAMILY_SESSIONS,
    ...specialSessions(state.now()),
    ...ARCHIVED_SESSIONS,
  ]) {
    // `hoursAgo` tells when the session began, not when it was last active: 30 puts its start 30
    // hours before now.
    const startMs = state.now() - hoursAgo * HOUR_MS;
    const { project_id } = fields;
    const events = recordHistory(exchanges(), { session_id: id, project_id, startMs });
    const createdAt = new Date(startMs).toISOString();
    // A session without events, such as `s_repair`, was last active when it was created.
    const lastAt = events.at(-1)?.created_at ?? createdAt;
    // `last_seq` is the number of events, which is right only while their numbering runs from 1
    // without gaps. `fields` comes last and can replace a default, as the archived sessions do
    // with `state`.
    state.addSession(
      {
        session_id: id,
        state: 'idle',
        revision: 1,
        control_epoch: 1,
        workspace_id,
        title,
        created_at: createdAt,
        updated_at: lastAt,
        last_activity_at: lastAt,
        last_turn_at: lastAt,
        last_seq: events.length,
        harness: 'claude_code',
        model: 'claude-opus-5-5',
        credential_source: 'gateway_issued',
        permission_mode: 'ask',
        run_location: 'cloud',
        control_side: 'cloud',
        ...fields,
      },
      events,
    );
    // Positions count from 1, and the client ids follow them: the first message of `s_orders`
    // would be `s_orders-queued-1`. Only a held message gets a `state`.
    const waiting = queue.map(({ text, isHeld }, index) => ({
      clientMsgId: `${id}-queued-${index + 1}`,
      session_id: id,
      text,
      position: index + 1,
      created_at: new Date(state.now()).toISOString(),
      ...(isHeld && { state: 'paused' }),
    }));
    if (waiting.length > 0) queuedMessages(state).set(id, waiting);
  }
  // If one repository fails, the whole call rejects, though the state is already filled and the
  // other repositories carry on.
  await Promise.all(
    SAMPLE_PROJECTS.map(({ dir, commits }) =>
      createRepository(path.join(folder, dir), commits, state.now()),
    ),
  );
}
