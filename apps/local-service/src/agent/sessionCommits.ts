import type { SessionLog } from '../sessionLog.ts';
import { defineTable, type ServiceState } from '../state.ts';
import { lastTurnNumber } from './history.ts';
import type { Commit } from './projectFiles.ts';

/** Which turn of which session made a commit. The rows' ids are the commits' names. */
interface SessionCommit {
  session_id: string;
  turn: number;
}

const sessionCommits = defineTable<SessionCommit>('session_commits');

export function noteCommit(
  state: ServiceState,
  log: SessionLog,
  { sha, branch }: Pick<Commit, 'sha' | 'branch'>,
): void {
  const { session_id, git_branch } = log.session;
  sessionCommits(state).set(sha, { session_id, turn: lastTurnNumber(log.events) });
  if (branch !== git_branch) log.update({ git_branch: branch }, 'changes');
}

/** What a session has committed, all of it or in its latest turn, oldest first. */
export function commitsOf(
  state: ServiceState,
  { session, events }: SessionLog,
  range: 'all' | 'last_turn',
): string[] {
  const lastTurn = lastTurnNumber(events);
  return [...sessionCommits(state)]
    .filter(([, { session_id }]) => session_id === session.session_id)
    .filter(([, { turn }]) => range === 'all' || turn === lastTurn)
    .map(([sha]) => sha);
}

/** The program that a commit's session runs on. */
export function harnessOf(state: ServiceState, sha: string): string | undefined {
  const { session_id = '' } = sessionCommits(state).get(sha) ?? {};
  return state.sessions.get(session_id)?.session.harness;
}
