/*
 * Lets a script trigger events that normally come from the host or the local program. Quit
 * requests and folder questions go straight to the page's own handlers. The `exec` hooks send
 * requests to the local program instead, with the cue packed into a cancelled request's id.
 */
import { messageOf } from '@qd/core/messageOf.ts';
import type { FolderAuthHandler, HelperPort } from '@qd/core/platform/localRun.ts';
import { warn } from '../ports/hostSender.ts';
import type { QuitQuestions, QuitReply } from './quitQuestions.ts';

/** By these a screenshot script brings up what only a host and its local program would. */
export interface LocalRunTestHooks {
  requestQuit: (sessionIds: string[]) => void;
  /** False when nobody handles it. */
  requireFolderAuth: (projectId: string) => Promise<boolean>;
  lastQuitReply: () => QuitReply | null;
  execLog: (sessionId: string) => void;
  execConfirm: (sessionId: string, path?: string) => void;
  execState: (sessionId: string, state: string, reason?: string) => void;
}

export interface TestHooksOptions {
  helper: HelperPort;
  quit?: QuitQuestions;
  /**
   * Called anew by each `requireFolderAuth`, as the handler may come and go after the hooks are
   * made.
   */
  askForFolder: () => FolderAuthHandler | undefined;
}

/** The fake local program takes its cues from the ids of cancelled requests. */
export function createTestHooks({
  helper,
  quit,
  askForFolder,
}: TestHooksOptions): LocalRunTestHooks {
  // The hooks return nothing to wait for, so a failure is logged here under the hook's name;
  // otherwise it would be an unhandled rejection.
  function send(hook: string, method: string, params: object): void {
    helper.request(method, params).catch((error: unknown) => {
      warn(`[desktop] 测试钩子 ${hook} 失败：${messageOf(error)}`);
    });
  }

  return {
    requestQuit: (sessionIds) => quit?.ask({ sessionIds }),
    requireFolderAuth: async (projectId) =>
      (await askForFolder()?.({ projectId, sessionId: 'sess_fidelity' })) ?? false,
    // Null both before the first reply and when there is no bridge, and so no `quit`.
    lastQuitReply: () => quit?.lastReply() ?? null,
    execLog: (session_id) => send('execLog', 'local_exec.start', { session_id }),
    execConfirm(session_id, path) {
      // Absent parts leave no stray colon: with the path '/code' the id is
      // 'fidelity-confirm:/code', without one just 'fidelity-confirm'.
      const request_id = ['fidelity-confirm', path].filter(Boolean).join(':');
      send('execConfirm', 'local_exec.cancel', { session_id, request_id });
    },
    execState(session_id, state, reason) {
      const request_id = ['fidelity-state', state, reason].filter(Boolean).join(':');
      send('execState', 'local_exec.cancel', { session_id, request_id });
    },
  };
}
