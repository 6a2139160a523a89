import type { ApprovalPayload } from '@qd/contracts/approval.ts';
import type { SessionLog } from '../sessionLog.ts';
import type { Decision } from './events.ts';
import { allowsForSession, openApprovals } from './history.ts';
import { nextNews } from './nextNews.ts';

/** Keeps a session waiting until each of the agent's requests has its answer. */
export interface ApprovalDesk {
  /** To be called once the request is stored: a rule or the clock may decide it later. */
  watch: (approval: ApprovalPayload, signal: AbortSignal) => void;
  /** Does nothing for a request that has its answer already. */
  resolve: (answer: ApprovalAnswer) => void;
  allAnswered: (signal: AbortSignal) => Promise<void>;
  /** Clients keep a request open until they are told, so none may outlive its turn. */
  denyAll: () => void;
}

export interface ApprovalAnswer {
  approval_id: string;
  decision: Decision;
  /** Allows the same tool for the rest of the session. */
  approval_scope?: 'session';
  answered_by: string;
}

export interface ApprovalDeskOptions {
  log: SessionLog;
  now: () => number;
  /** Rejects when the signal aborts. */
  sleep: (ms: number, signal: AbortSignal) => Promise<void>;
}

/** Resolves once none of the agent's requests waits for an answer. */
export async function allAnswered(log: SessionLog, signal: AbortSignal): Promise<void> {
  while (openApprovals(log.events).length > 0) await nextNews(log, signal);
}

/** Soon enough after the request for clients to see that a rule decided, not a person. */
const RULE_DECISION_MS = 200;

export function createApprovalDesk({ log, now, sleep }: ApprovalDeskOptions): ApprovalDesk {
  function watch(approval: ApprovalPayload, signal: AbortSignal): void {
    const { approval_id, kind, tool, action, expires_at } = approval;
    if (kind === 'permission' && !action && allowsForSession(log.events, tool)) {
      resolveLater(RULE_DECISION_MS, {
        approval_id,
        decision: 'allow',
        approval_scope: 'session',
        answered_by: 'runner',
      });
    } else if (expires_at) {
      const answer = { approval_id, decision: 'deny', answered_by: 'system' } as const;
      resolveLater(Date.parse(expires_at) - now(), answer);
    }

    function resolveLater(ms: number, answer: ApprovalAnswer): void {
      sleep(ms, signal).then(
        () => resolve(answer),
        () => undefined, // The turn has ended, and the request with it.
      );
    }
  }

  function resolve(answer: ApprovalAnswer): void {
    const open = openApprovals(log.events);
    if (!open.some(({ approval_id }) => approval_id === answer.approval_id)) return;
    log.append('status', { ...answer, status: 'approval_resolved' });
    if (open.length === 1) log.update({ state: 'running' }, 'changes');
  }

  return {
    watch,
    resolve,
    allAnswered: (signal) => allAnswered(log, signal),
    denyAll() {
      for (const { approval_id } of openApprovals(log.events)) {
        const answer: ApprovalAnswer = { approval_id, decision: 'deny', answered_by: 'system' };
        log.append('status', { ...answer, status: 'approval_resolved' });
      }
    },
  };
}
