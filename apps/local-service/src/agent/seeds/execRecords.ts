import type { KeptExecRecord } from '../../machines/execRecords.ts';
import { SAMPLE_MACHINES } from './machines.ts';

type Work = Pick<KeptExecRecord, 'op' | 'summary' | 'result'> & { seconds: number };

const SORTING = '/Users/lin/trail-notes';

/** What a look at one day's photos takes. */
const ROUND: readonly Work[] = [
  { op: 'ls', summary: `${SORTING}/photos`, result: 'succeeded', seconds: 0.1 },
  { op: 'grep', summary: 'taken_at', result: 'succeeded', seconds: 0.4 },
  { op: 'read', summary: `${SORTING}/trails.csv`, result: 'succeeded', seconds: 0.1 },
  { op: 'exec', summary: 'exiftool -csv photos > dates.csv', result: 'succeeded', seconds: 6 },
  { op: 'read', summary: `${SORTING}/dates.csv`, result: 'succeeded', seconds: 0.1 },
  { op: 'write', summary: `${SORTING}/notes.md`, result: 'succeeded', seconds: 0.2 },
];

/** Where the work didn't go smoothly, by its place among the records. */
const TROUBLES: Readonly<Record<number, Work>> = {
  ...Object.fromEntries(
    [0, 41, 83].map((index) => [
      index,
      { op: 'read', summary: `${SORTING}/AGENTS.md`, result: 'failed', seconds: 0.1 },
    ]),
  ),
  57: { op: 'exec', summary: 'exiftool -r ~/Pictures', result: 'timeout', seconds: 120 },
  90: { op: 'exec', summary: 'cat ~/.ssh/config', result: 'denied', seconds: 9 },
  119: { op: 'exec', summary: 'exiftool -r photos/raw', result: 'interrupted', seconds: 31 },
};

const COUNT = 120;

/** A long piece of work on one of the user's machines, which has gone away in the middle of a command. */
export function sampleExecRecords(nowMs: number): KeptExecRecord[] {
  const machine_id = 'm_mac_studio';
  const { seenDaysAgo = 0 } = SAMPLE_MACHINES.find((known) => known.machine_id === machine_id)!;
  const lastSeenMs = nowMs - seenDaysAgo * 24 * 60 * 60_000;
  return Array.from({ length: COUNT }, (_, index) => {
    const { seconds, ...work } = TROUBLES[index] ?? ROUND[index % ROUND.length]!;
    const endMs = lastSeenMs - (COUNT - 1 - index) * 3 * 60_000;
    return {
      ...{ record_id: `call_sample_${index}`, machine_id, session_id: 's_capped', ...work },
      started_at: new Date(endMs - seconds * 1_000).toISOString(),
      ended_at: new Date(endMs).toISOString(),
    };
  });
}
