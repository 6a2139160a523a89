import { hideValues } from '@qd/contracts/hiddenValues.ts';
import type { ExecRecord } from '@qd/contracts/machine.ts';
import type { MachineCall, MachineOp, MachineResult } from '@qd/contracts/machineSocket.ts';
import { isUserMessage } from '../agent/history.ts';
import type { SessionLog } from '../sessionLog.ts';
import { defineTable, type ServiceState } from '../state.ts';

/** What a machine did for a session. */
export interface KeptExecRecord extends ExecRecord {
  machine_id: string;
  session_id: string;
}

export const execRecords = defineTable<KeptExecRecord>('exec-records');

export const CHANGING_OPS: ReadonlySet<string> = new Set<MachineOp>(['write', 'exec']);

/** Nobody reads more of one machine. */
const MAX_RECORDS = 500;
const MAX_SUMMARY = 1_000;

export function noteCall(state: ServiceState, machine_id: string, call: MachineCall): void {
  const { call_id, session_id, op } = call;
  const records = execRecords(state);
  const known = [...records.values()].filter((record) => record.machine_id === machine_id);
  const [oldest] = known;
  if (oldest && known.length >= MAX_RECORDS) records.delete(oldest.record_id);
  records.set(call_id, {
    record_id: call_id,
    machine_id,
    session_id,
    op,
    result: 'running',
    summary: hideValues(summaryOf(call), Object.values(call.secrets ?? {})).slice(0, MAX_SUMMARY),
    started_at: new Date(state.now()).toISOString(),
  });
}

export function noteResult(
  state: ServiceState,
  callId: string,
  status: MachineResult['status'],
): void {
  const record = execRecords(state).get(callId);
  if (record?.result !== 'running') return;
  const result = status === 'timed_out' ? 'timeout' : status;
  const ended_at = new Date(state.now()).toISOString();
  execRecords(state).set(callId, { ...record, result, ended_at });
}

/** Whether the session has run a command or changed a file since the user's last message. */
export function hasChangedMachine(state: ServiceState, { session, events }: SessionLog): boolean {
  const asked = events.findLast(isUserMessage)?.created_at ?? '';
  return [...execRecords(state).values()].some(
    ({ session_id, op, started_at = '' }) =>
      session_id === session.session_id && CHANGING_OPS.has(op) && started_at >= asked,
  );
}

/** Ends what was under way in a service that was killed. */
export function endLeftCalls(state: ServiceState): void {
  for (const { record_id } of execRecords(state).values()) {
    noteResult(state, record_id, 'interrupted');
  }
}

/** A command line, a pattern or a path. */
function summaryOf({ input }: MachineCall): string {
  const { command, pattern, path, shell_id } = input as Readonly<Record<string, string>>;
  return command ?? pattern ?? path ?? shell_id ?? '';
}
