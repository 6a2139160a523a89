import { randomUUID } from 'node:crypto';
import type { QueuedMessage } from '@qd/contracts/events.ts';
import { ServiceError, type Language } from '../operation.ts';
import type { SessionLog } from '../sessionLog.ts';
import type { ServiceState } from '../state.ts';
import {
  findApproval,
  findUserMessage,
  heldMessages,
  isUserMessage,
  lastUserMessage,
  nameFields,
  openApprovals,
  openTurn,
  toolCalls,
} from './history.ts';
import { createProjectFiles } from './projectFiles.ts';
import { decline, talk, workOnProject } from './projectWork.ts';
import { createQueues, withoutMessage, type Queues } from './queues.ts';
import { status, type Scenario, type ScenarioEvent, type Spawn } from './scenario.ts';
import { findScenario } from './scenarios/index.ts';
import {
  createSessionAgent,
  type ApprovalAnswer,
  type MadeFile,
  type SessionAgent,
} from './sessionAgent.ts';

/** Takes the users' messages to the sessions' agents. Sessions come from `state`. */
export interface Agent {
  readonly queues: Queues;
  /** Starts a turn, joins the running one, or lets the message wait, whichever is possible. */
  send: (log: SessionLog, message: UserMessage, delivery?: Delivery) => SendAnswer;
  /** Replaces a message and everything after it. Fails while a turn runs. */
  edit: (log: SessionLog, seq: number, message: UserMessage) => void;
  /** Messages that wait are held until the user sends them on. */
  stopTurn: (log: SessionLog) => void;
  stopSubagent: (log: SessionLog, toolCallId: string) => void;
  canSteer: (log: SessionLog) => boolean;
  isBusy: (log: SessionLog) => boolean;
  /** Sends the next waiting message, if the session is free. */
  goOn: (log: SessionLog) => void;
  /** `answers` are those to the agent's questions, by the question's text. */
  resolveApproval: (
    log: SessionLog,
    answer: ApprovalAnswer,
    answers: Record<string, string | string[]>,
  ) => void;
  /** A paid plan is there: answers all messages that waited for one. */
  openPlanGate: () => void;
  /** Stops everything that plays, in one session or in all, without another event. */
  close: (log?: SessionLog) => void;
}

/** `queue` waits for the end of the running turn, `steer` changes its course. */
export type Delivery = 'steer' | 'queue';

export type UserMessage = Pick<QueuedMessage, 'clientMsgId' | 'text' | 'attachments' | 'timer'>;

export interface SendAnswer {
  queued?: true;
  delivery?: Delivery;
  delivery_state?: 'awaiting_plan';
}

export interface AgentOptions {
  state: ServiceState;
  /** Rejects when the signal aborts. */
  sleep: (ms: number, signal: AbortSignal) => Promise<void>;
  /** The length of the pauses inside a turn: 1 is lifelike, 0 leaves them out. */
  pace?: number;
  /** Keeps a file that the agent made for a session; returns the attachment's id. */
  attach: (sessionId: string, file: MadeFile) => Promise<string>;
}

const BUSY_STATES: ReadonlySet<string> = new Set(['queued', 'starting', 'running', 'waiting']);
const CLOSED_STATES: ReadonlySet<string> = new Set(['archived', 'deleted', 'remote']);

export function createAgent({ state, sleep, pace = 1, attach }: AgentOptions): Agent {
  const queues = createQueues(state);
  const sessionAgents = new Map<SessionLog, SessionAgent>();

  function agentOf(log: SessionLog): SessionAgent {
    const known = sessionAgents.get(log);
    if (known) return known;
    const created = createSessionAgent({
      log,
      now: state.now,
      sleep,
      pace,
      spawn: (spawn, language) => startChild(log, spawn, language),
      attach: (file) => attach(log.session.session_id, file),
      onIdle: () => goOn(log),
    });
    sessionAgents.set(log, created);
    return created;
  }

  function send(log: SessionLog, message: UserMessage, delivery?: Delivery): SendAnswer {
    const { clientMsgId } = message;
    if (CLOSED_STATES.has(log.session.state)) throw new ServiceError('CONFLICT');
    if (findUserMessage(log.events, clientMsgId)) return {};
    if (queues.list(log).some((item) => item.clientMsgId === clientMsgId)) return { queued: true };

    if (state.settings.planMissing) {
      store(log, message, { delivery_state: 'awaiting_plan' });
      log.update(nameFields(log));
      return { delivery_state: 'awaiting_plan' };
    }
    if (!isBusy(log)) {
      answer(log, message);
      return {};
    }
    if (delivery === 'steer' && canSteer(log)) {
      steer(log, message);
      return { delivery: 'steer' };
    }
    const { session_id } = log.session;
    const created_at = new Date(state.now()).toISOString();
    queues.change(log, [...queues.list(log), { ...message, session_id, created_at }]);
    return { queued: true, delivery: 'queue' };
  }

  /** Stores the message and begins its turn. */
  function answer(log: SessionLog, message: UserMessage): void {
    store(log, message);
    agentOf(log).begin(scenarioFor(log, message), languageOf(message));
  }

  function steer(log: SessionLog, message: UserMessage): void {
    store(log, message);
    agentOf(log).steer(scenarioFor(log, message), languageOf(message));
    log.update({}, 'changes');
  }

  function store(log: SessionLog, message: UserMessage, payload = {}, fields = {}): void {
    const { clientMsgId, text = '', attachments, timer } = message;
    const trigger = timer && { trigger: 'timer', timer };
    log.append(
      'message',
      { role: 'user', text, clientMsgId, attachments, ...trigger, ...payload },
      { clientMsgId, ...fields },
    );
  }

  function edit(log: SessionLog, seq: number, message: UserMessage): void {
    if (isBusy(log)) throw new ServiceError('CONFLICT');
    if (findUserMessage(log.events, message.clientMsgId)) return;
    const edited = log.events.find((event) => event.seq === seq);
    if (!edited || !isUserMessage(edited) || edited.superseded_by_seq) {
      throw new ServiceError('NOT_FOUND');
    }
    agentOf(log).close();
    const replaced = log.events.filter((event) => event.seq >= seq && !event.superseded_by_seq);
    // The marker stands before the message and must not count among the replaced events.
    const new_seq = log.nextSeq + 1;
    log.supersede(seq, new_seq);
    log.append('status', {
      status: 'messages_superseded',
      superseded: { from_seq: seq, new_seq, count: replaced.length },
    });
    store(log, message, {}, { edited_from_seq: seq });
    agentOf(log).begin(scenarioFor(log, message), languageOf(message));
  }

  /** A session that another one's agent started, and that works in the same place. */
  function startChild({ session }: SessionLog, spawn: Spawn, language: Language): string {
    const session_id = `s_${randomUUID()}`;
    const created_at = new Date(state.now()).toISOString();
    const { workspace_id, project_id, standalone, harness, model, permission_mode } = session;
    const child = state.addSession({
      session_id,
      state: 'idle',
      control_epoch: 1,
      title: spawn.title[language],
      created_at,
      spawned: true,
      parent_session_id: session.session_id,
      ...{ workspace_id, project_id, standalone, harness, model, permission_mode },
    });
    store(child, { clientMsgId: `spawn-${session_id}`, text: spawn.prompt[language] });
    agentOf(child).begin(spawn.scenario, language);
    return session_id;
  }

  function scenarioFor(log: SessionLog, { text = '' }: UserMessage): Scenario {
    return findScenario(text) ?? withStart(work(log, text));
  }

  function work(log: SessionLog, text: string): Scenario {
    const project = state.projects.get(log.session.project_id ?? '');
    return project ? workOnProject(text, createProjectFiles(project.localDir)) : talk(text);
  }

  function goOn(log: SessionLog): void {
    const message = queues.next(log);
    if (!message || isBusy(log)) return;
    store(log, message);
    queues.change(log, withoutMessage(queues.list(log), message.clientMsgId));
    agentOf(log).begin(scenarioFor(log, message), languageOf(message));
  }

  function stopTurn(log: SessionLog): void {
    if (!isBusy(log)) return;
    const waiting = queues.list(log);
    if (waiting.length > 0) {
      queues.change(
        log,
        waiting.map((message) => ({ ...message, state: 'paused' })),
      );
    }
    agentOf(log).stop({ status: 'turn_stopped', reason: 'user_stopped' });
  }

  function resolveApproval(
    log: SessionLog,
    approvalAnswer: ApprovalAnswer,
    answers: Record<string, string | string[]>,
  ): void {
    const agent = agentOf(log);
    agent.resolveApproval(approvalAnswer);
    // The agent asked through a tool, so the answers are that call's output.
    const { kind, tool_call_id = '' } = findApproval(log.events, approvalAnswer.approval_id) ?? {};
    const call = toolCalls(log.events).get(tool_call_id);
    if (kind === 'question' && call) {
      const output = JSON.stringify({ answers });
      log.append('tool', { tool_call_id, tool: call.tool, phase: 'finished', output });
    }
    if (agent.isPlaying() || openApprovals(log.events).length > 0) return;
    // Asked before a restart: what the agent wanted to do is gone, the user's request is not.
    const message = lastUserMessage(log.events) ?? { text: '' };
    const isDenied = approvalAnswer.decision === 'deny';
    agent.begin(isDenied ? decline() : work(log, message.text), languageOf(message));
  }

  function openPlanGate(): void {
    for (const log of state.sessions.values()) {
      const held = heldMessages(log.events);
      const last = held.at(-1);
      if (!last) continue;
      const client_msg_ids = held.map(({ payload }) => payload.clientMsgId);
      log.append('status', {
        status: 'plan_gate',
        plan_gate: { state: 'cleared', client_msg_ids, seq: last.seq },
      });
      const message = { clientMsgId: '', text: last.payload.text };
      if (!isBusy(log)) agentOf(log).begin(scenarioFor(log, message), languageOf(message));
    }
  }

  function canSteer(log: SessionLog): boolean {
    return log.session.state === 'running' && openTurn(log.events) !== undefined;
  }

  function isBusy({ session }: SessionLog): boolean {
    return BUSY_STATES.has(session.state);
  }

  for (const log of state.sessions.values()) {
    // A waiting session goes on when the user answers; all others lost their turn in the restart.
    if (!isBusy(log) || openApprovals(log.events).length > 0) continue;
    agentOf(log).stop({ status: 'run_interrupted', reason: 'runner_restarted' });
  }

  return {
    queues,
    send,
    edit,
    stopTurn,
    stopSubagent: (log, toolCallId) => agentOf(log).stopSubagent(toolCallId),
    canSteer,
    isBusy,
    goOn,
    resolveApproval,
    openPlanGate,
    close(log) {
      for (const [known, agent] of sessionAgents) if (!log || known === log) agent.close();
    },
  };
}

async function* withStart(work: Scenario): AsyncGenerator<ScenarioEvent> {
  yield status({ status: 'turn_started' });
  yield* work;
}

function languageOf({ text = '' }: { text?: string }): Language {
  return /\p{Script=Han}/u.test(text) ? 'zh' : 'en';
}
