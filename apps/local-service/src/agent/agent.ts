import { randomUUID } from 'node:crypto';
import type { QueuedMessage } from '@qd/contracts/events.ts';
import { capabilitiesOf } from '../capabilities.ts';
import { createAlarms } from './alarms.ts';
import { hasChangedMachine } from '../machines/execRecords.ts';
import { ServiceError, type Language } from '../operation.ts';
import type { SessionLog } from '../sessionLog.ts';
import {
  canSteer,
  isBusy,
  stepAfterRestart,
  stepOnMachine,
  stepOnMessage,
  waitsForMachine,
} from './agentSteps.ts';
import type { ApprovalAnswer } from './approvalDesk.ts';
import type { MadeFile } from './charts.ts';
import { chooseScenario, languageOf, realWork, type ScenarioChoice } from './chooseScenario.ts';
import {
  findApproval,
  findUserMessage,
  isClosed,
  heldMessages,
  isUserMessage,
  lastUserMessage,
  nameFields,
  openApprovals,
  toolCalls,
} from './history.ts';
import { decline } from './projectWork.ts';
import { createQueues, withoutMessage, type Queues } from './queues.ts';
import type { Scenario, Spawn } from './scenario.ts';
import { finishWaking, wakeServer } from './serverSleep.ts';
import { createSessionAgent, type SessionAgent } from './sessionAgent.ts';

/** Takes the users' messages to the sessions' agents. Sessions come from `state`. */
export interface Agent {
  readonly queues: Queues;
  /** Starts a turn, joins the running one, or lets the message wait, whichever is possible. */
  send: (log: SessionLog, message: UserMessage, delivery?: Delivery) => SendAnswer;
  /** Answers a message with this scenario, whatever it says. The session must be free. */
  play: (log: SessionLog, message: UserMessage, scenario: Scenario) => void;
  /** Replaces a message and everything after it. Fails while a turn runs. */
  edit: (log: SessionLog, seq: number, message: UserMessage) => void;
  /** Messages that wait are held until the user sends them on. */
  stopTurn: (log: SessionLog) => void;
  stopSubagent: (log: SessionLog, toolCallId: string) => void;
  canSteer: (log: SessionLog) => boolean;
  isBusy: (log: SessionLog) => boolean;
  /** Sends the next waiting message, if the session is free. */
  goOn: (log: SessionLog) => void;
  /** Lets a message wait, with those behind it, while somebody changes it. */
  waitForEditor: (log: SessionLog, clientMsgId: string, isOpen: boolean) => void;
  resolveApproval: (log: SessionLog, answer: ApprovalAnswer, reply?: Reply) => void;
  /** The machine of the session's tools is there: goes on with what waited for it. */
  meetMachine: (log: SessionLog) => void;
  /** The user has removed the machine: ends the turns that work there or wait for it. */
  loseMachine: (machineId: string) => void;
  /** A paid plan is there: answers all messages that waited for one. */
  openPlanGate: () => void;
  /** Stops everything that plays, in one session or in all, without another event. */
  close: (log?: SessionLog) => void;
}

/** `queue` waits for the end of the running turn, `steer` changes its course. */
export type Delivery = 'steer' | 'queue';

export type UserMessage = Pick<QueuedMessage, 'clientMsgId' | 'text' | 'attachments' | 'timer'>;

/** What the user wrote in answer to one of the agent's requests. */
export interface Reply {
  /** To the agent's questions, by the question's text. */
  answers?: Record<string, string | string[]>;
  /** What the agent is to do in place of what the user denied. */
  wish?: string;
}

export interface SendAnswer {
  queued?: true;
  delivery?: Delivery;
  delivery_state?: 'awaiting_plan';
}

export interface AgentOptions extends ScenarioChoice {
  /** The length of the pauses inside a turn: 1 is lifelike, 0 leaves them out. */
  pace?: number;
  /** Keeps a file that the agent made for a session; returns the attachment's id. */
  attach: (sessionId: string, file: MadeFile) => Promise<string>;
  /** Hears of what made a turn fail. */
  report: (error: unknown) => void;
}

/** Whoever has written no word for so long may have gone, and the queue goes on. */
const EDITOR_MS = 5 * 60_000;

export function createAgent(options: AgentOptions): Agent {
  const { state, sleep, pace = 1, attach, report } = options;
  const queues = createQueues(state);
  const sessionAgents = new Map<SessionLog, SessionAgent>();
  const openEditors = createAlarms({ now: state.now, sleep });

  function agentOf(log: SessionLog): SessionAgent {
    const known = sessionAgents.get(log);
    if (known) return known;
    const created = createSessionAgent({
      log,
      now: state.now,
      sleep,
      pace: state.settings.pace ?? pace,
      wakeServer: (wait) => wakeServer(state, log.session.workspace_id, wait),
      spawn: (spawn, language) => startChild(log, spawn, language),
      attach: (file) => attach(log.session.session_id, file),
      report,
      fulfil: (wish) => fulfil(log, { text: wish }),
      // A paused session holds its queue until somebody sends a message on.
      onIdle: () => log.session.state === 'idle' && goOn(log),
    });
    sessionAgents.set(log, created);
    return created;
  }

  function send(log: SessionLog, message: UserMessage, delivery?: Delivery): SendAnswer {
    const { clientMsgId } = message;
    const isPlanMissing = state.settings.planMissing === true;
    const queue = queues.list(log);
    switch (stepOnMessage(log, { clientMsgId, delivery, queue, isPlanMissing })) {
      case 'refuse':
        throw new ServiceError('CONFLICT');
      case 'known':
        return {};
      case 'queued':
        return { queued: true };
      case 'awaitPlan':
        store(log, message, { delivery_state: 'awaiting_plan' });
        log.update(nameFields(log));
        return { delivery_state: 'awaiting_plan' };
      case 'answer':
        store(log, message);
        begin(log, message);
        return {};
      case 'steer':
        store(log, message);
        agentOf(log).steer(chooseScenario(options, log, message), languageOf(message));
        log.update({}, 'changes');
        return { delivery: 'steer' };
      case 'queue': {
        const { session_id } = log.session;
        const created_at = new Date(state.now()).toISOString();
        queues.change(log, [...queue, { ...message, session_id, created_at }]);
        return { queued: true, delivery: 'queue' };
      }
    }
  }

  /** Begins the turn that answers a stored message. */
  function begin(log: SessionLog, message: Omit<UserMessage, 'clientMsgId'>): void {
    agentOf(log).begin(chooseScenario(options, log, message), languageOf(message));
  }

  /** Goes on with an open turn, now in answer to this message. */
  function fulfil(log: SessionLog, message: Omit<UserMessage, 'clientMsgId'>): void {
    agentOf(log).begin(realWork(options, log, message), languageOf(message));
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
    if (!capabilitiesOf(log.session.harness).supports_rewind) {
      throw new ServiceError('INVALID_ARGUMENT', undefined, { reason: 'capability_not_available' });
    }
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
    begin(log, message);
  }

  /** A session that another one's agent started, and that works in the same place. */
  function startChild({ session }: SessionLog, spawn: Spawn, language: Language): string {
    const session_id = `ses_${randomUUID()}`;
    const child = state.addSession({
      ...session,
      session_id,
      state: 'idle',
      title: spawn.title[language],
      created_at: new Date(state.now()).toISOString(),
      last_seq: 0,
      context_tokens: 0,
      fork_last_seq: undefined,
      pinned: false,
      spawned: true,
      parent_session_id: session.session_id,
    });
    store(child, { clientMsgId: `spawn-${session_id}`, text: spawn.prompt[language] });
    agentOf(child).begin(spawn.scenario, language);
    return session_id;
  }

  function goOn(log: SessionLog): void {
    const message = queues.next(log);
    if (!message || openEditors.has(message.clientMsgId) || isBusy(log) || isClosed(log)) return;
    store(log, message);
    queues.change(log, withoutMessage(queues.list(log), message.clientMsgId));
    begin(log, message);
  }

  function waitForEditor(log: SessionLog, clientMsgId: string, isOpen: boolean): void {
    const happens = () => log.session.state !== 'paused' && goOn(log);
    openEditors.set(clientMsgId, isOpen ? { atMs: state.now() + EDITOR_MS, happens } : undefined);
    if (!isOpen) happens();
  }

  function stopTurn(log: SessionLog): void {
    if (isBusy(log) || waitsForMachine(log)) endTurn(log, 'user_stopped');
  }

  function loseMachine(machineId: string): void {
    for (const log of state.sessions.values()) {
      if (log.session.exec_machine_id !== machineId) continue;
      if (isBusy(log) || waitsForMachine(log)) endTurn(log, 'machine_revoked');
    }
  }

  function endTurn(log: SessionLog, reason: 'user_stopped' | 'machine_revoked'): void {
    const waiting = queues.list(log);
    if (waiting.length > 0) {
      queues.change(
        log,
        waiting.map((message) => ({ ...message, state: 'paused' })),
      );
    }
    agentOf(log).stop({ status: 'turn_stopped', reason });
  }

  function resolveApproval(
    log: SessionLog,
    approvalAnswer: ApprovalAnswer,
    { answers = {}, wish }: Reply = {},
  ): void {
    const agent = agentOf(log);
    agent.resolveApproval(approvalAnswer, wish);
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
    if (wish) fulfil(log, { text: wish });
    else if (approvalAnswer.decision === 'deny') agent.begin(decline(), languageOf(message));
    else fulfil(log, message);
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
      if (!isBusy(log)) begin(log, last.payload);
    }
  }

  function meetMachine(log: SessionLog): void {
    const agent = agentOf(log);
    // What works or waits goes on by itself. After a restart of the service nothing does.
    if (agent.isPlaying() || agent.isWaiting()) return;
    const step = stepOnMachine(log);
    if (step === 'none') return;
    if (step === 'resume') log.append('status', { status: 'local_exec_reconnected' });
    begin(log, lastUserMessage(log.events) ?? { text: '' });
  }

  finishWaking(state);
  for (const log of state.sessions.values()) {
    if (stepAfterRestart(log, hasChangedMachine(state, log)) === 'none') continue;
    agentOf(log).stop({ status: 'run_interrupted', reason: 'runner_restarted' });
  }

  return {
    queues,
    send,
    play(log, message, scenario) {
      store(log, message);
      agentOf(log).begin(scenario, languageOf(message));
    },
    edit,
    stopTurn,
    stopSubagent: (log, toolCallId) => agentOf(log).stopSubagent(toolCallId),
    canSteer,
    isBusy,
    goOn,
    waitForEditor,
    resolveApproval,
    openPlanGate,
    meetMachine,
    loseMachine,
    close(log) {
      if (!log) openEditors.close();
      for (const [known, agent] of sessionAgents) if (!log || known === log) agent.close();
    },
  };
}
