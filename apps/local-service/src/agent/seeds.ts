import path from 'node:path';
import type { ServiceState, Workspace } from '../state.ts';
import { SAMPLE_PROJECTS } from './seeds/projects.ts';
import { recordHistory } from './seeds/record.ts';
import { createRepository } from './seeds/repository.ts';
import { SAMPLE_SESSIONS } from './seeds/sessions.ts';

const HOUR_MS = 60 * 60_000;

export interface SeedOptions {
  /** Whose the projects and sessions are. */
  workspace: Workspace;
  /** The projects' folders are made in it. */
  folder: string;
}

/** Fills a new service with projects, each a real repository, and with sessions of all kinds. */
export async function seedState(
  state: ServiceState,
  { workspace: { workspace_id }, folder }: SeedOptions,
): Promise<void> {
  for (const { id, name, dir } of SAMPLE_PROJECTS) {
    state.projects.set(id, {
      project_id: id,
      workspace_id,
      name,
      dir,
      localDir: path.join(folder, dir),
      state: 'ready',
      run_location: 'cloud',
      env_status: 'published',
    });
  }
  for (const { id, title, hoursAgo, fields, exchanges } of SAMPLE_SESSIONS) {
    const startMs = state.now() - hoursAgo * HOUR_MS;
    const { project_id } = fields;
    const events = recordHistory(exchanges(), { session_id: id, project_id, startMs });
    const last = events.at(-1);
    state.addSession(
      {
        session_id: id,
        state: 'idle',
        revision: 1,
        control_epoch: 1,
        workspace_id,
        title,
        created_at: new Date(startMs).toISOString(),
        updated_at: last?.created_at,
        last_activity_at: last?.created_at,
        last_seq: last?.seq,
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
  }
  await Promise.all(
    SAMPLE_PROJECTS.map(({ dir, commits }) =>
      createRepository(path.join(folder, dir), commits, state.now()),
    ),
  );
}
