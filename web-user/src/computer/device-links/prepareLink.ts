import { isRecord } from '@qd/core/json.ts';
import type { HelperPort } from '@qd/core/platform/localRun.ts';
import { parseHelperError } from '#app/helperErrors.ts';

// What a session still needs before its tools can work on this computer, and how it gets that.

/** An answer of `local_exec.prepare`. */
export interface PrepareResult {
  sessionId: string;
  projectId: string | null;
  /** A chat with a folder of its own. */
  standalone: boolean;
  /** The folders it may use. */
  roots: readonly string[];
  granted: boolean;
  execHere: boolean;
  /** The agent gets the user's own instructions. */
  sendsClaudeMd: boolean;
  needsFolder: boolean;
  /** Agents may work on this computer, but not in the session's folder. */
  isOutsideScope: boolean;
  /** The user has disconnected it, so it lacks nothing until they bring it back. */
  isEnded: boolean;
}

function parsePrepareResult(answer: unknown): PrepareResult | null {
  if (!isRecord(answer) || typeof answer.session_id !== 'string') return null;
  const { project_id: projectId, roots } = answer;
  return {
    sessionId: answer.session_id,
    projectId: isText(projectId) ? projectId : null,
    standalone: answer.standalone === true,
    roots: Array.isArray(roots) ? roots.filter(isText) : [],
    granted: answer.granted === true,
    execHere: answer.exec_here === true,
    sendsClaudeMd: answer.sends_claude_md === true,
    needsFolder: answer.needs_folder === true,
    isOutsideScope: answer.outside_scope === true,
    isEnded: answer.ended === true,
  };
}

const isText = (value: unknown): value is string => typeof value === 'string' && value !== '';

/** What only the user can give: a folder for the project, or the permission to work here at all. */
export function prepareNeed({
  execHere,
  needsFolder,
  granted,
  isEnded,
}: PrepareResult): 'none' | 'folder' | 'enable' {
  if (!execHere || isEnded) return 'none';
  if (needsFolder) return 'folder';
  return granted ? 'none' : 'enable';
}

export async function prepareLink(
  helper: HelperPort,
  sessionId: string,
): Promise<PrepareResult | null> {
  return parsePrepareResult(await helper.request('local_exec.prepare', { session_id: sessionId }));
}

export interface EnableOutcome {
  /** What the session needs now. */
  prepared: PrepareResult;
  /** It needs nothing, but its link didn't start. */
  startError?: unknown;
}

/** Starts the link when the user allows the work already. */
export async function enableAndStart(
  helper: HelperPort,
  before: PrepareResult,
): Promise<EnableOutcome> {
  if (prepareNeed(before) !== 'enable') return { prepared: before };
  const policy = await helper.request('local_exec.policy').catch(() => null);
  if (!isRecord(policy) || policy.exec_enabled !== true) return { prepared: before };

  const now = (await prepareLink(helper, before.sessionId).catch(() => null)) ?? before;
  if (prepareNeed(now) === 'folder') return { prepared: now };
  const prepared = { ...now, granted: true };
  try {
    await startLink(helper, before.sessionId);
    return { prepared };
  } catch (startError) {
    // The user allows work here, but not in this folder.
    return needsUser(startError) ? { prepared: now } : { prepared, startError };
  }
}

/** Only the user can give what the link lacks. */
export function needsUser(error: unknown): boolean {
  const { code } = parseHelperError(error);
  return code === 'LOCAL_EXEC_NOT_AUTHORIZED' || code === 'LOCAL_EXEC_NEED_FOLDER';
}

/**
 * Lets the user pick the project's folder and starts the link. Gives what is needed now, which may be
 * the permission to work here; nothing when the user has changed their mind.
 */
export async function linkFolderAndStart(
  { helper, pickFolder }: { helper: HelperPort; pickFolder: () => Promise<string | null> },
  before: PrepareResult,
): Promise<PrepareResult | undefined> {
  const { sessionId, projectId } = before;
  const path = projectId && (await pickFolder());
  if (!path) return undefined;
  try {
    await helper.request('local_exec.set_workdir', { project_id: projectId, path });
  } catch (error) {
    if (parseHelperError(error).code === 'CANCELLED') return undefined;
    throw error;
  }

  const now = await prepareLink(helper, sessionId).catch(() => null);
  if (now && prepareNeed(now) === 'folder') {
    throw new Error('WORKDIR_NOT_KEPT: The project still has no folder');
  }
  if (now && prepareNeed(now) === 'enable') {
    const { prepared, startError } = await enableAndStart(helper, now);
    if (startError !== undefined) throw startError;
    return prepared;
  }
  await startLink(helper, sessionId);
  return now ?? { ...before, needsFolder: false, granted: true };
}

async function startLink(helper: HelperPort, sessionId: string): Promise<void> {
  await helper.request('local_exec.start', { session_id: sessionId });
}
