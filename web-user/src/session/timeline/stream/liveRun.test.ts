import type { RunHeadRow, TimelineRow } from '@qd/core/timeline/rows.ts';
import { expect, it } from 'vitest';
import { findLiveRun, liveRunPredicate } from './liveRun.ts';

const row = (key: string, fields: Partial<TimelineRow>) =>
  ({ key, turnId: '1', ...fields }) as TimelineRow;
const head = row('h', { kind: 'runHead', runId: 'run', process: ['t', 'g'], approvals: [] });
const thought = row('t', { kind: 'thinking' });
const group = (phase: 'started' | 'finished', fields = {}) =>
  row('g', { kind: 'actionGroup', tools: [{ tool_call_id: 'c', tool: 'Bash', phase, ...fields }] });
const answer = row('a', { kind: 'answerChunk' });
const note = row('n', { kind: 'status' });
const answered = row('r', { kind: 'approval' });

it.each([
  {
    case: 'a step at work',
    rows: [head, thought, group('started')],
    atEnd: true,
    toolRunning: true,
  },
  {
    case: 'a finished step',
    rows: [head, group('finished'), answer],
    atEnd: true,
    toolRunning: false,
  },
  {
    case: 'a subagent in the background',
    rows: [head, group('started', { subagent: { background: true } })],
    atEnd: true,
    toolRunning: false,
  },
  {
    case: 'a request that was answered behind the step',
    rows: [head, group('started'), answered],
    atEnd: true,
    toolRunning: true,
  },
  { case: 'a note behind the step', rows: [head, thought, note], atEnd: false, toolRunning: false },
  { case: 'a step behind the note', rows: [head, note, thought], atEnd: true, toolRunning: false },
  {
    case: 'a newer message',
    rows: [head, group('started'), row('u', { kind: 'user' })],
    atEnd: false,
    toolRunning: false,
  },
  { case: 'no run', rows: [answer], atEnd: false, toolRunning: false },
])(
  'the last run with $case: at its end $atEnd, at work $toolRunning',
  ({ rows, atEnd, toolRunning }) => {
    expect(findLiveRun(rows)).toMatchObject({ atEnd, toolRunning });
  },
);

it.each<{ fields: Partial<RunHeadRow>; unknown: boolean; active: boolean; idle: boolean }>([
  { fields: {}, unknown: true, active: true, idle: false },
  { fields: { end: 'done' }, unknown: false, active: false, idle: false },
  { fields: { runId: 'other' }, unknown: true, active: false, idle: false },
  { fields: { runId: 'other', local: true }, unknown: true, active: true, idle: true },
  {
    fields: { runId: 'other', approvals: [{ resolved: false }] },
    unknown: true,
    active: true,
    idle: true,
  },
])('a run with $fields is live in an unknown, an active, an idle session', (expected) => {
  const run = { ...head, ...expected.fields } as RunHeadRow;
  const isLive = (isActive?: boolean) => liveRunPredicate('run', isActive).isLive(run);
  expect({ unknown: isLive(), active: isLive(true), idle: isLive(false) }).toEqual({
    unknown: expected.unknown,
    active: expected.active,
    idle: expected.idle,
  });
});
