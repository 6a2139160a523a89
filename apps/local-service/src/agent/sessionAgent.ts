import { randomUUID } from 'node:crypto';
import type { TurnEndStatus, TurnOutcome } from '@qd/contracts/events.ts';
import type { Session } from '@qd/contracts/session.ts';
import type { Language } from '../operation.ts';
import type { SessionLog } from '../sessionLog.ts';
import { createApprovalDesk, type ApprovalAnswer } from './approvalDesk.ts';
import { drawCharts, type MadeFile } from './charts.ts';
import { endsTurn, type TurnEnd } from './events.ts';
import {
  backgroundSubagents,
  callsWithin,
  lastDecision,
  lastTurnNumber,
  measureTurn,
  nameFields,
  openTurn,
  realEnd,
  toolCalls,
} from './history.ts';
import { createInterruptions } from './interruptions.ts';
import { nextNews } from './nextNews.ts';
import {
  perform,
  performChanges,
  scriptOf,
  type Cast,
  type PlayedEvent,
  type Scenario,
  type ScenarioEvent,
  type Spawn,
} from './scenario.ts';
import { streamAnswer, streamThinking } from './streaming.ts';

/**
 * Plays scenarios into one session, one turn at a time.
 *
 *   idle → queued → starting → running ⇄ waiting → idle
 *
 * A scenario may go on between turns, as a background subagent does. When another turn is open
 * by then, it waits until that has ended.
 */
export interface SessionAgent {
  /** Begins a turn, or goes on with an open one that nobody plays, as after a restart. */
  begin: (scenario: Scenario, language: Language) => void;
  /** Ends the open turn, or a paused one, from outside. Whatever played it plays no more. */
  stop: (end: TurnEnd) => void;
  /** Ends the turn to go on at once with another scenario. */
  steer: (scenario: Scenario, language: Language) => void;
  stopSubagent: (toolCallId: string) => void;
  /** `wish` is what the user wants instead; it takes the place of the rest of the turn. */
  resolveApproval: (answer: ApprovalAnswer, wish?: string) => void;
  /** Whether a scenario plays the open turn. */
  isPlaying: () => boolean;
  /** Whether a scenario has paused the session and means to go on. */
  isWaiting: () => boolean;
  /** Drops everything that still plays, without another event. */
  close: () => void;
}

export interface SessionAgentOptions {
  log: SessionLog;
  now: () => number;
  /** Rejects when the signal aborts. */
  sleep: (ms: number, signal: AbortSignal) => Promise<void>;
  /** The length of the pauses inside a turn: 1 is lifelike, 0 leaves them out. */
  pace: number;
  /** Brings the server back that the session sleeps on; `wait` lasts as long as that takes. */
  wakeServer: (wait: () => Promise<void>) => Promise<void>;
  /** Starts a session that reports to this one; returns its id. */
  spawn: (spawn: Spawn, language: Language) => string;
  /** Keeps a file that the agent made for this session; returns the attachment's id. */
  attach: (file: MadeFile) => Promise<string>;
  /** Goes on with the turn, now in answer to what the user wants in place of something denied. */
  fulfil: (wish: string) => void;
  /** Hears of what made a turn fail. */
  report: (error: unknown) => void;
  /** The turn has ended and the session can take its next message. */
  onIdle: () => void;
}

interface Run {
  id: string;
  language: Language;
  abort: AbortController;
  /** The session that it started last. */
  childId?: string;
  /** What the user wants in place of something denied. */
  wish?: string;
}

const DEFAULT_PAUSE_MS = 150;
const WAKING_MS = 5_000;

const FAILURE = {
  zh: '处理这条消息时出了错，可以重试',
  en: 'Something went wrong while working on this message. You can try again',
};

const OUTCOMES: Record<TurnEndStatus, TurnOutcome | undefined> = {
  turn_completed: undefined,
  turn_stopped: 'stopped',
  run_interrupted: 'interrupted',
  run_failed: 'failed',
};

export function createSessionAgent(options: SessionAgentOptions): SessionAgent {
  const { log, now, sleep, pace, wakeServer, spawn, attach, fulfil, report, onIdle } = options;
  const approvals = createApprovalDesk({ log, now, sleep });
  const interruptions = createInterruptions(log, now);
  const runs = new Set<Run>();
  /** The run that plays the open turn. */
  let active: Run | undefined;
  /** The run that has paused the session. */
  let paused: Run | undefined;

  function begin(scenario: Scenario, language: Language): void {
    // The user wants something else by now.
    abandon(paused);
    const run: Run = { id: randomUUID().slice(0, 8), language, abort: new AbortController() };
    runs.add(run);
    active = run;
    void play(run, scenario).finally(() => runs.delete(run));
  }

  async function play(run: Run, scenario: Scenario): Promise<void> {
    const { signal } = run.abort;
    try {
      if (log.session.state !== 'running') await getReady(signal);
      for await (const event of scriptOf(scenario, signal)) {
        // Requests that follow each other are asked together; some are decided without the user.
        if (event.type !== 'approval' && !isResolution(event)) await approvals.allAnswered(signal);
        if (run.wish) break;
        await playEvent(run, event);
      }
      await approvals.allAnswered(signal);
      if (active !== run) return;
      if (!run.wish) return endTurn({ status: 'turn_completed' });
      interruptCalls(run);
      fulfil(run.wish);
    } catch (error) {
      if (signal.aborted) return;
      // What went wrong may name folders of this machine, so it stays here.
      report(error);
      store(run, { type: 'error', payload: { code: 'internal', message: FAILURE[run.language] } });
      if (active === run) endTurn({ status: 'run_failed' });
    }
  }

  async function getReady(signal: AbortSignal): Promise<void> {
    const isAsleep = log.session.state === 'suspended';
    log.update({
      state: 'queued',
      last_turn_outcome: undefined,
      pause_reason: undefined,
      pause_detail: undefined,
      source_fallback: undefined,
      suspend_reason: undefined,
      ...nameFields(log),
    });
    await pause(100, signal);
    if (isAsleep) await wakeServer(() => pause(WAKING_MS, signal));
    log.update({ state: 'starting' }, 'state');
    await pause(250, signal);
  }

  async function playEvent(run: Run, event: ScenarioEvent): Promise<void> {
    const { signal } = run.abort;
    if (event.when && event.when !== lastDecision(log.events)) return;
    await pause(event.afterMs ?? DEFAULT_PAUSE_MS, signal);
    while (active && active !== run) await nextNews(log, signal);

    if (event.spawns) run.childId = spawn(event.spawns, run.language);
    const cast: Cast = {
      runId: run.id,
      language: run.language,
      nowMs: now(),
      seq: log.nextSeq,
      projectId: log.session.project_id,
      childId: run.childId,
    };
    const played = perform(event, cast);
    if (interruptions.includes(played)) return;
    if (played.type === 'message' && event.charts) {
      played.payload.attachments = await drawCharts(event.charts, attach);
    }
    await stream(played, signal);
    store(run, played, performChanges(event, cast));
  }

  async function stream({ type, payload }: PlayedEvent, signal: AbortSignal): Promise<void> {
    if (type !== 'thinking' && !(type === 'message' && payload.role === 'assistant')) return;
    payload.turn ??= openTurn(log.events)?.turn ?? lastTurnNumber(log.events) + 1;
    payload.message_id ??= randomUUID();
    const streamed = { log, wait: (ms: number) => pause(ms, signal) };
    await (type === 'thinking'
      ? streamThinking(payload, streamed)
      : streamAnswer(payload, streamed));
  }

  function store(run: Run, event: PlayedEvent, fields: Partial<Session> = {}): void {
    const { type, payload } = event;
    if (type === 'status' && endsTurn(payload)) {
      paused = fields.state === 'paused' ? run : undefined;
      return endTurn(payload, fields);
    }

    if (type === 'status' && payload.status === 'approval_resolved') {
      return approvals.resolve(payload);
    }
    if (type === 'status' && payload.status === 'turn_started') {
      active = run;
      paused = undefined;
      payload.turn ??= lastTurnNumber(log.events) + 1;
    }
    log.append(type, payload, { run_id: run.id });
    const changes = { ...changesBy(event, log.events), ...fields };
    if (Object.keys(changes).length > 0) log.update(changes, 'changes');
    if (type === 'approval') approvals.watch(payload, run.abort.signal);
  }

  function endTurn(end: TurnEnd, fields: Partial<Session> = {}): void {
    if (end.status === 'turn_completed') {
      const figures = measureTurn(log, now());
      closeTurn({ ...figures, ...end });
      fields = { context_tokens: figures.context_tokens, ...fields };
    } else {
      closeTurn(end);
    }
    log.update({
      state: 'idle',
      last_turn_at: new Date(now()).toISOString(),
      last_turn_outcome: OUTCOMES[realEnd(end.status, log.events)],
      pause_reason: undefined,
      ...fields,
    });
    onIdle();
  }

  function closeTurn(end: TurnEnd): void {
    approvals.denyAll();
    active = undefined;
    log.append('status', { turn: openTurn(log.events)?.turn, ...end });
  }

  function abandon(run: Run | undefined): void {
    if (!run) return;
    run.abort.abort();
    interruptCalls(run);
  }

  function interruptCalls({ id }: Run): void {
    const ownEvents = log.events.filter(({ run_id }) => run_id === id);
    interruptions.end(toolCalls(ownEvents).values());
  }

  async function pause(ms: number, signal: AbortSignal): Promise<void> {
    signal.throwIfAborted();
    if (pace > 0) await sleep(ms * pace, signal);
  }

  return {
    begin,
    stop(end) {
      const run = active ?? paused;
      if (run) abandon(run);
      // What ran in a service that was killed has ended with it.
      else interruptions.end(toolCalls(log.events).values());
      endTurn(end, { background_subagents: backgroundSubagents(log.events).length });
    },
    steer(scenario, language) {
      abandon(active);
      closeTurn({ status: 'turn_stopped', reason: 'steered' });
      begin(scenario, language);
    },
    stopSubagent(toolCallId) {
      interruptions.end(callsWithin(log.events, toolCallId));
      log.update({ background_subagents: backgroundSubagents(log.events).length }, 'changes');
    },
    resolveApproval(answer, wish) {
      if (active && wish) active.wish = [active.wish, wish].filter(Boolean).join('\n');
      approvals.resolve(answer);
    },
    isPlaying: () => active !== undefined,
    isWaiting: () => paused !== undefined && runs.has(paused),
    close() {
      for (const { abort } of runs) abort.abort();
    },
  };
}

function isResolution(event: ScenarioEvent): boolean {
  return event.type === 'status' && event.payload.status === 'approval_resolved';
}

/** What an event, which the log holds by now, changes in its session. */
function changesBy({ type, payload }: PlayedEvent, events: SessionLog['events']): Partial<Session> {
  switch (type) {
    case 'status':
      return payload.status === 'turn_started' ? { state: 'running' } : {};
    case 'approval':
      return { state: 'waiting' };
    case 'tool':
      return payload.subagent?.background
        ? { background_subagents: backgroundSubagents(events).length }
        : {};
    default:
      return {};
  }
}
