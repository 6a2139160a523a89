import type { ToolPayload } from '@qd/contracts/events.ts';
import { LinkLostError, type MachineLinks, type ToolResult } from '../machines/machineLinks.ts';
import type { SessionLog } from '../sessionLog.ts';
import { createMachineFiles, textOf, ToolRefusedError, type RunTool } from './machineFiles.ts';
import { findMachineTrial } from './machineTrials.ts';
import { workOnProject } from './projectWork.ts';
import { say, status, type Scenario, type ScenarioEvent, type TextPair } from './scenario.ts';

export interface MachineWorkOptions {
  log: SessionLog;
  links: MachineLinks;
  /** Rejects when the signal aborts. */
  sleep: (ms: number, signal: AbortSignal) => Promise<void>;
}

/** A machine that is away for no longer than this interrupts nothing. */
const SHORT_ABSENCE_MS = 5_000;

/** The names by which clients know the tools of a user's machine. */
const LOCAL_TOOLS: Readonly<Record<string, string>> = {
  Bash: 'mcp__qd_local__exec',
  BashOutput: 'mcp__qd_local__bash_output',
  Edit: 'mcp__qd_local__edit',
  Grep: 'mcp__qd_local__grep',
  Read: 'mcp__qd_local__read',
};

type ToolEvent = Extract<ScenarioEvent, { type: 'tool' }>;

/**
 * The agent's work with tools that run on the user's machine. When that is gone for long, the turn
 * stops and the session is paused; once it is back, the work goes on with the call that was under way.
 */
export function workOnMachine(request: string, options: MachineWorkOptions): Scenario {
  return (signal) => {
    const absences = createAbsences();
    const run = createRunTool(options, signal, absences.wait);
    const work =
      findMachineTrial(request)?.(run) ?? workOnProject(request, createMachineFiles(run));
    return withAbsences(work, { ...options, absences, signal });
  };
}

function createRunTool(
  { log, links, sleep }: MachineWorkOptions,
  signal: AbortSignal,
  waitForReturn: () => Promise<void>,
): RunTool {
  const { session_id } = log.session;

  async function isThereSoon(): Promise<boolean> {
    const decided = new AbortController();
    const either = AbortSignal.any([signal, decided.signal]);
    try {
      return await Promise.race([
        links.opened(session_id, either).then(() => true),
        sleep(SHORT_ABSENCE_MS, either).then(() => false),
      ]);
    } finally {
      decided.abort();
    }
  }

  return async (op, input, onOutput) => {
    for (;;) {
      if (!(await isThereSoon())) await waitForReturn();
      try {
        return await links.call(session_id, op, input, { signal, onOutput });
      } catch (error) {
        if (!(error instanceof LinkLostError)) throw error;
      }
    }
  };
}

type Absences = ReturnType<typeof createAbsences>;

/** Lets a call wait inside the work, while the work's events tell why. */
function createAbsences() {
  let began = Promise.withResolvers<void>();
  let ended = Promise.withResolvers<void>();
  return {
    began: () => began.promise,
    wait: (): Promise<void> => {
      began.resolve();
      return ended.promise;
    },
    end(): void {
      ended.resolve();
      began = Promise.withResolvers();
      ended = Promise.withResolvers();
    },
  };
}

interface Performance extends MachineWorkOptions {
  absences: Absences;
  signal: AbortSignal;
}

/** Plays the work, and tells when it has to wait for the machine in the middle of a step. */
async function* withAbsences(
  work: AsyncIterable<ScenarioEvent>,
  options: Performance,
): AsyncGenerator<ScenarioEvent> {
  const { absences } = options;
  const steps = work[Symbol.asyncIterator]();
  /** The start of the call that is under way. */
  let open: ToolEvent | undefined;

  try {
    for (;;) {
      const next = steps.next();
      const isNext = next.then(() => true);
      while (!(await Promise.race([isNext, absences.began().then(() => false)]))) {
        if (!(yield* sitOut(open, options))) return;
        // A call that was interrupted is another one when it is made again.
        if (open) yield (open = renamed(open, `${idOf(open)}-again`));
        absences.end();
      }
      const { done, value } = await next;
      if (done) return;
      if (value.type !== 'tool') {
        yield value;
        continue;
      }
      const event = renamed(value, idOf(open ?? value));
      const { phase } = event.payload;
      if (phase !== 'output') open = phase === 'started' ? event : undefined;
      yield event;
    }
  } catch (error) {
    if (!(error instanceof ToolRefusedError)) throw error;
    if (open) yield endOf(open, { output: error.message });
    yield say(refusalText(error.result));
  }
}

/** Pauses the session until its machine is back. False: nobody wants the work to go on by then. */
async function* sitOut(
  open: ToolEvent | undefined,
  { log, links, signal }: Performance,
): AsyncGenerator<ScenarioEvent, boolean> {
  if (open) yield endOf(open, { interrupted: true });
  yield status({ status: 'turn_stopped', reason: 'helper_offline' }, { session: PAUSED });
  await links.opened(log.session.session_id, signal);
  const { state, auto_resume_on_reconnect } = log.session;
  if (state !== 'paused' || auto_resume_on_reconnect === false) return false;

  yield status({ status: 'local_exec_reconnected' });
  yield status({ status: 'turn_started' }, { session: { pause_reason: undefined } });
  return true;
}

const PAUSED = {
  state: 'paused',
  pause_reason: 'helper_offline',
  auto_resume_on_reconnect: true,
} as const;

function idOf({ payload }: ToolEvent): string {
  return payload.tool_call_id as string;
}

function renamed(event: ToolEvent, tool_call_id: string): ToolEvent {
  const { tool } = event.payload;
  const name = typeof tool === 'string' ? (LOCAL_TOOLS[tool] ?? tool) : tool;
  return { ...event, payload: { ...event.payload, tool_call_id, tool: name } };
}

function endOf({ payload }: ToolEvent, fields: Partial<ToolPayload>): ToolEvent {
  const { tool_call_id, tool } = payload;
  return { type: 'tool', payload: { tool_call_id, tool, phase: 'failed', ...fields } };
}

function refusalText(result: ToolResult): TextPair {
  const what = `\n\n> ${textOf(result).replaceAll('\n', '\n> ')}`;
  return result.status === 'denied'
    ? {
        zh: `这台电脑不允许这一步，我就停在这里。${what}`,
        en: `This computer doesn’t allow that step, so I stopped there.${what}`,
      }
    : {
        zh: `这一步在这台电脑上没有成功。${what}`,
        en: `That step didn’t work on this computer.${what}`,
      };
}
