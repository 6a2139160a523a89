import type { MachineCall, MachineFrame, MachineResult } from '@qd/contracts/machineSocket.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import type { Emit } from '../protocol.ts';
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

type AnyTool = (input: object, context: ToolContext) => Promise<MachineResult['output']>;

const MAX_REQUESTS = 200;
const MAX_SUMMARY = 1_000;
const OUTPUT_INTERVAL_MS = 100;

export type Link = ReturnType<typeof createLink>;

export function createLink({ sessionId, projectId, emit, onBackground }: LinkOptions) {
  const requests: RequestEntry[] = [];
  const running = new Map<string, AbortController>();
  const shells = createShells(onBackground);
  let state: LinkState = 'connecting';
  let reason: string | null = null;

  function log(entry: RequestEntry): void {
    emit('local_exec.event', { session_id: sessionId, kind: 'request', entry });
  }

  function begin(call: MachineCall): RequestEntry {
    const entry: RequestEntry = {
      request_id: call.call_id,
      op: call.op,
      summary: summaryOf(call).slice(0, MAX_SUMMARY),
      status: 'running',
      error_code: null,
      exit_code: null,
      started_at: Date.now(),
      duration_ms: null,
    };
    requests.push(entry);
    if (requests.length > MAX_REQUESTS) requests.shift();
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
    get background() {
      return shells.running;
    },

    become(next: LinkState, why: string | null = null): void {
      if (next === state && why === reason) return;
      state = next;
      reason = why;
      emit('local_exec.event', { session_id: sessionId, kind: 'state', state, reason });
    },

    /** Carries out a call and tells the service how it ended. */
    async run(
      call: MachineCall,
      contextOf: (signal: AbortSignal) => CallContext,
      send: (frame: MachineFrame) => void,
    ): Promise<void> {
      const entry = begin(call);
      const startMs = performance.now();
      const controller = new AbortController();
      running.set(call.call_id, controller);
      const stream = createStream((text) => {
        send({ type: 'output', data: { call_id: call.call_id, text } });
      });
      const { signal } = controller;
      const result = await carryOut(call, () => {
        return { ...contextOf(signal), shells, signal, onOutput: stream.push };
      });
      running.delete(call.call_id);
      stream.flush();

      const { status, output, error } = result;
      const duration_ms = Math.round(performance.now() - startMs);
      const exit_code = output && 'exit_code' in output ? output.exit_code : null;
      Object.assign(entry, { status, error_code: error?.code ?? null, exit_code, duration_ms });
      log(entry);
      send({ type: 'result', data: { call_id: call.call_id, ...result, duration_ms } });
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
  context: () => ToolContext,
): Promise<Pick<MachineResult, 'status' | 'output' | 'error'>> {
  try {
    // Each tool takes its own input, which the type of the whole table can't say.
    const tool = lookUp<AnyTool>(tools as Record<string, AnyTool>, call.op);
    if (!tool) throw failed('unsupported', `This computer has no tool ${String(call.op)}.`);
    return { status: 'succeeded', output: await tool(call.input, context()) };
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

/** A command line, a path or a name. */
function summaryOf({ input }: MachineCall): string {
  const { command, pattern, path, shell_id } = input as Readonly<Record<string, string>>;
  return command ?? pattern ?? path ?? shell_id ?? '';
}
