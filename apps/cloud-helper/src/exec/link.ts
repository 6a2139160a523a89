import { hideValues } from '@qd/contracts/hiddenValues.ts';
import type { MachineCall, MachineFrame, MachineResult } from '@qd/contracts/machineSocket.ts';
import { recordOf, textOrEmpty } from '@qd/core/json.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import type { Emit } from '../protocol.ts';
import { checkInput } from './checkInput.ts';
import { createShells } from './shells.ts';
import { failed, resultOf, ToolFailure } from './toolFailure.ts';
import { tools, type ToolContext } from './tools.ts';

/**
 * A session whose tools run here.
 *
 *   connecting → connected ⇄ offline
 *        └───────────┴──────────┴──→ stopped
 */
export type LinkState = 'connecting' | 'connected' | 'offline' | 'stopped';

export interface LinkOptions {
  sessionId: string;
  /** Null: a chat outside any project. */
  projectId: string | null;
  emit: Emit;
  onBackground: () => void;
}

/** A tool call, as the host and the page see it. */
interface RequestEntry {
  request_id: string;
  op: string;
  summary: string;
  status: MachineResult['status'] | 'running';
  error_code: string | null;
  exit_code: number | null;
  started_at: number;
  duration_ms: number | null;
}

type CallContext = Pick<ToolContext, 'guard' | 'env'>;
type Send = (frame: MachineFrame) => void;

type AnyTool = (input: object, context: ToolContext) => Promise<MachineResult['output']>;

const MAX_REQUESTS = 200;
const MAX_SUMMARY = 1_000;
const OUTPUT_INTERVAL_MS = 100;

export type Link = ReturnType<typeof createLink>;

export function createLink({ sessionId, projectId, emit, onBackground }: LinkOptions) {
  const requests: RequestEntry[] = [];
  /** The calls that have come. None is ever carried out twice. */
  const known = new Set<string>();
  const running = new Map<string, AbortController>();
  /** Those that the service hasn't got yet, as far as is known here. */
  const results = new Map<string, MachineResult>();
  const shells = createShells(onBackground);
  let state: LinkState = 'connecting';
  let reason: string | null = null;

  function log(entry: RequestEntry): void {
    emit('local_exec.event', { session_id: sessionId, kind: 'request', entry });
  }

  function begin(call: MachineCall, hidden: readonly string[]): RequestEntry {
    const entry: RequestEntry = {
      request_id: call.call_id,
      op: call.op,
      summary: hideValues(summaryOf(call), hidden).slice(0, MAX_SUMMARY),
      status: 'running',
      error_code: null,
      exit_code: null,
      started_at: Date.now(),
      duration_ms: null,
    };
    requests.push(entry);
    if (requests.length > MAX_REQUESTS) {
      const oldest = requests.findIndex(({ status }) => status !== 'running');
      requests.splice(Math.max(0, oldest), 1);
    }
    log(entry);
    return entry;
  }

  /** Ends one call, or all. */
  function end(status: 'cancelled' | 'interrupted', callId?: string): number {
    const calls = callId === undefined ? [...running.values()] : [running.get(callId)];
    const found = calls.filter((call) => call !== undefined);
    for (const call of found) call.abort(new ToolFailure({ status }));
    return found.length;
  }

  return {
    sessionId,
    projectId,
    get state() {
      return state;
    },
    get reason() {
      return reason;
    },
    /** How many calls are under way. */
    get running() {
      return running.size;
    },
    get background() {
      return shells.running;
    },

    become(next: LinkState, why: string | null = null): void {
      if (next === state && why === reason) return;
      state = next;
      reason = why;
      emit('local_exec.event', { session_id: sessionId, kind: 'state', state, reason });
    },

    /** Carries out a call and tells the service how it ended, now or over the next connection. */
    async run(
      call: MachineCall,
      contextOf: (signal: AbortSignal) => Promise<CallContext>,
      send: Send,
    ): Promise<void> {
      if (known.has(call.call_id)) {
        // Else it is under way, or the service has its result.
        const result = results.get(call.call_id);
        if (result) send({ type: 'result', data: result });
        return;
      }
      known.add(call.call_id);
      const hidden = Object.values(call.secrets ?? {});
      const entry = begin(call, hidden);
      const startMs = performance.now();
      const controller = new AbortController();
      running.set(call.call_id, controller);
      const stream = createStream((text) => {
        send({ type: 'output', data: { call_id: call.call_id, text } });
      });
      const { signal } = controller;
      const result = await carryOut(call, async () => {
        return { ...(await contextOf(signal)), shells, hidden, signal, onOutput: stream.push };
      });
      running.delete(call.call_id);
      stream.flush();

      const durationMs = () => Math.round(performance.now() - startMs);
      const data = { call_id: call.call_id, ...result, duration_ms: durationMs() };
      results.set(call.call_id, data);
      send({ type: 'result', data });

      const { output, error } = result;
      let { status } = result;
      let exit_code = output && 'exit_code' in output ? output.exit_code : null;
      if (output && 'shell_id' in output) {
        // Its command runs on in the background, which the user has to see before they quit.
        exit_code = await shells.ended(output.shell_id!);
        status = exit_code === null ? 'cancelled' : exit_code === 0 ? 'succeeded' : 'failed';
      }
      const error_code = error?.code ?? null;
      Object.assign(entry, { status, error_code, exit_code, duration_ms: durationMs() });
      log(entry);
    },

    /** The service has the result. */
    confirm: (callId: string): boolean => results.delete(callId),

    /** Answers for the calls that the service waits for, and does nothing more for others. */
    answerFor(callIds: readonly string[], send: Send): void {
      const isWanted = (id: string) => callIds.includes(id);
      for (const id of running.keys()) if (!isWanted(id)) end('interrupted', id);
      for (const id of results.keys()) if (!isWanted(id)) results.delete(id);
      for (const call_id of callIds.filter((id) => !running.has(id))) {
        known.add(call_id);
        // An earlier run of this program may have begun it, and nobody knows how far that came.
        const lost: MachineResult = { call_id, status: 'interrupted', duration_ms: 0 };
        send({ type: 'result', data: results.get(call_id) ?? lost });
      }
    },

    end,
    killBackground: shells.killAll,

    view: () => ({
      session_id: sessionId,
      state,
      reason,
      running: running.size,
      background: shells.running,
      requests,
    }),
  };
}

async function carryOut(
  call: MachineCall,
  context: () => Promise<ToolContext>,
): Promise<Pick<MachineResult, 'status' | 'output' | 'error'>> {
  try {
    // Each tool takes its own input, which the type of the whole table can't say.
    const tool = lookUp<AnyTool>(tools as Record<string, AnyTool>, call.op);
    if (!tool) throw failed('unsupported', `This computer has no tool ${String(call.op)}.`);
    checkInput(call.op, call.input);
    return { status: 'succeeded', output: await tool(call.input, await context()) };
  } catch (error) {
    return resultOf(error);
  }
}

/** Joins what comes in quick succession. */
function createStream(send: (text: string) => void) {
  let waiting = '';
  let timer: NodeJS.Timeout | undefined;
  function flush(): void {
    clearTimeout(timer);
    timer = undefined;
    if (waiting !== '') send(waiting);
    waiting = '';
  }
  const push = (text: string): void => {
    waiting += text;
    timer ??= setTimeout(flush, OUTPUT_INTERVAL_MS);
  };
  return { push, flush };
}

/** A command line, a path or a name. Nobody has tested the input yet. */
function summaryOf({ input }: MachineCall): string {
  const { command, pattern, path, shell_id } = recordOf(input);
  return textOrEmpty(command ?? pattern ?? path ?? shell_id);
}
