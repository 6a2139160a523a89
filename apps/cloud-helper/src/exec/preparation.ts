import path from 'node:path';
import type { Session } from '@qd/contracts/session.ts';
import type { ApiClient } from '@qd/core/api/client.ts';
import { isApiErrorCode } from '@qd/core/api/errors.ts';
import type { AccountFile } from '../accountFile.ts';
import type { HelperConfig } from '../config.ts';
import { HelperFailure } from '../failure.ts';
import { placesOf, type Folders } from './folders.ts';
import type { Places } from './guard.ts';

export interface PreparationOptions {
  config: HelperConfig;
  file: AccountFile;
  folders: Folders;
  api: ApiClient;
}

/** The user lets no agent work on this computer, or none where the session has its folder. */
export type LinkRefusal = 'exec_disabled' | 'outside_scope';

/** Null: a chat outside any project. */
export type SessionProject = string | null;

/** Finds out where a session's tools work here, and what they still need for it. */
export function createPreparation({ config, file, folders, api }: PreparationOptions) {
  const chatFolder = (sessionId: string) => path.join(config.chatsDir, sessionId);

  /** Undefined: the user doesn't let it work here, or not there. */
  function placesNow(sessionId: string, projectId: SessionProject): Places | undefined {
    const { policy } = file.record;
    const own = projectId === null ? [chatFolder(sessionId)] : folders.of(projectId);
    return policy.exec_enabled ? placesOf(own, policy, projectId === null) : undefined;
  }

  /** Why `placesNow` gives none. */
  const refusal = (): LinkRefusal =>
    file.record.policy.exec_enabled ? 'outside_scope' : 'exec_disabled';

  async function prepare(sessionId: string) {
    const session = await sessionOf(sessionId);
    const projectId: SessionProject = session.standalone ? null : session.project_id || null;
    const own = projectId === null ? [chatFolder(sessionId)] : await folders.existing(projectId);
    const { device_id, machine_id, policy } = file.record;
    const places = placesOf(own, policy, projectId === null);
    return {
      session_id: sessionId,
      project_id: projectId,
      standalone: projectId === null,
      roots: places?.roots ?? own,
      granted_scope: policy.exec_scope,
      granted: policy.exec_enabled === true && places !== undefined,
      needs_folder: own.length === 0,
      /** Agents may work on this computer, but not there. */
      outside_scope: policy.exec_enabled === true && own.length > 0 && !places,
      device_id: device_id ?? null,
      exec_here:
        (device_id !== undefined && session.exec_device_id === device_id) ||
        (machine_id !== undefined && session.exec_machine_id === machine_id),
      sends_claude_md: false,
    };
  }

  async function sessionOf(session_id: string): Promise<Session> {
    // It names a folder too.
    if (!/^[\w-]{1,128}$/.test(session_id)) {
      throw new HelperFailure('INVALID_ARGUMENT', 'session_id 不合法');
    }
    try {
      return await api.call('session.GetSession', { session_id });
    } catch (error) {
      if (!isApiErrorCode(error, 'NOT_FOUND')) throw error;
      throw new HelperFailure('LOCAL_EXEC_PENDING', '任务还没有准备好');
    }
  }

  /** As `prepare`, but fails with what the user has to do first. */
  async function requireReady(sessionId: string): Promise<SessionProject> {
    const { exec_here, needs_folder, granted, project_id } = await prepare(sessionId);
    if (!exec_here) {
      const details = { reason: 'exec_on_other_machine' };
      throw new HelperFailure('CONFLICT', '这个任务的工具不在这台电脑上执行', details);
    }
    if (needs_folder) {
      throw new HelperFailure('LOCAL_EXEC_NEED_FOLDER', '这个项目在这台电脑上还没有文件夹');
    }
    if (!granted) throw new HelperFailure('LOCAL_EXEC_NOT_AUTHORIZED', '这台电脑还没有允许执行');
    return project_id;
  }

  return { chatFolder, placesNow, refusal, prepare, requireReady };
}
