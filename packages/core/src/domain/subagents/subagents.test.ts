import type { SubagentRecord, ToolPayload } from '@qd/contracts/events.ts';
import { describe, expect, it } from 'vitest';
import { fakeEvent } from '../../testing/fixtures.ts';
import { SubagentViews, type SubagentView } from './subagents.ts';
import { TimelineFold } from '../fold/timelineFold.ts';

type Call = Partial<ToolPayload> & { id: string; parent?: string };

const nextTurn = 'next turn';
const at = (second: number) => Date.UTC(2026, 0, 1, 0, 0, second);

/** Tool calls one second after each other; a new turn begins a new block. */
function foldOf(calls: (Call | typeof nextTurn)[]): TimelineFold {
  const fold = new TimelineFold();
  fold.append(
    calls.map((call, position) => {
      if (call === nextTurn) return fakeEvent(position + 1, 'message', { role: 'user' });
      const { id, parent, ...fields } = call;
      const payload = { tool_call_id: id, tool: 'Bash', parent_tool_use_id: parent, ...fields };
      return fakeEvent(position + 1, 'tool', payload);
    }),
  );
  return fold;
}

function viewsOf(calls: (Call | typeof nextTurn)[]): readonly SubagentView[] {
  const views = new SubagentViews();
  views.update(foldOf(calls).blocks);
  return views.result.views;
}

function viewOf(
  record: SubagentRecord,
  fields: Partial<ToolPayload> = {},
): SubagentView | undefined {
  return viewsOf([{ id: 'a', subagent: record, ...fields }])[0];
}

it('gathers what a subagent did from all blocks after its call', () => {
  const views = viewsOf([
    { id: 'early', parent: 'a' },
    { id: 'a', tool: 'Task' },
    { id: 'test', parent: 'a', input: { command: 'npm test' }, phase: 'finished' },
    nextTurn,
    { id: 'inner', tool: 'Agent', parent: 'a' },
    { id: 'edit', tool: 'Edit', parent: 'inner', path: 'a.ts', phase: 'finished' },
    { id: 'b', tool: 'Task' },
  ]);

  expect(views.map(({ id }) => id)).toEqual(['a', 'b']);
  expect(views[0]).toMatchObject({
    order: 1,
    steps: [
      { key: 't-test', kind: 'run', text: { en: 'Ran npm test' }, status: 'done', endedAt: at(3) },
      { key: 't-inner', kind: 'agent', status: 'run' },
    ],
    files: [{ path: 'a.ts' }],
  });
});

describe('the view of a subagent', () => {
  it('describes the task as well as the call allows', () => {
    const input = { description: 'Fix it', prompt: 'Fix the test' };
    expect(viewOf({ description: 'Own', brief: 'Brief' }, { input })).toMatchObject({
      task: 'Own',
      brief: 'Brief',
    });
    expect(viewOf({}, { input })).toMatchObject({ task: 'Fix it', brief: 'Fix the test' });
    expect(viewOf({ agent_type: 'tester' })).toMatchObject({ task: 'tester', brief: 'tester' });
    expect(viewOf({})).toMatchObject({
      task: '子任务',
      taskMsg: { en: 'Subtask' },
      brief: '子任务',
    });
  });

  it.each([
    { state: 'waiting', phase: 'finished', status: 'wait' },
    { state: 'constructor', phase: 'finished', status: 'done' },
    { state: undefined, phase: 'output', status: 'run' },
    { state: undefined, phase: 'failed', status: 'failed' },
  ] as const)('in state $state and phase $phase has status $status', ({ state, phase, status }) => {
    expect(viewOf({ state }, { phase })?.status).toBe(status);
  });

  it('ends only when the subagent does', () => {
    const times = {
      started_at: new Date(at(5)).toISOString(),
      ended_at: new Date(at(9)).toISOString(),
    };
    expect(viewOf({ ...times, state: 'running' })).toMatchObject({
      startedAt: at(5),
      endedAt: undefined,
    });
    expect(viewOf({ ...times, state: 'completed' })).toMatchObject({
      startedAt: at(5),
      endedAt: at(9),
    });
    expect(viewOf({ state: 'completed' })).toMatchObject({ startedAt: at(1), endedAt: at(1) });
  });

  it('lists the files that it reports, else each one that was edited', () => {
    const files = [{ path: 'a.ts', added: 1 }, { added: 2 }] as SubagentRecord['files'];
    const edit = (id: string, fields: Partial<ToolPayload>) => ({
      id,
      tool: 'Edit',
      parent: 'a',
      ...fields,
    });
    const edits = [
      edit('1', { path: 'b.ts' }),
      edit('2', { path: 'b.ts' }),
      edit('3', { path: 'c.ts', phase: 'failed' }),
      edit('4', { path: 'd.ts', file_count: 3 }),
      edit('5', { input: { file_path: 'e.ts' } }),
    ];

    expect(viewsOf([{ id: 'a', subagent: { files } }, ...edits])[0]?.files).toEqual([
      { path: 'a.ts', add: 1 },
    ]);
    expect(viewsOf([{ id: 'a', subagent: {} }, ...edits])[0]?.files).toEqual([
      { path: 'b.ts' },
      { path: 'e.ts' },
    ]);
  });
});

it('keeps the views of other subagents, and all of them for a fresh fold', () => {
  const calls: Call[] = [
    { id: 'a', tool: 'Task' },
    { id: 'b', tool: 'Task' },
  ];
  const fold = foldOf(calls);
  const views = new SubagentViews();
  expect(views.update(fold.blocks)).toBe(true);
  const [a, b] = views.result.views;

  const payload = { tool_call_id: 'c', tool: 'Bash', parent_tool_use_id: 'b' };
  fold.append([fakeEvent(3, 'tool', payload)]);
  expect(views.update(fold.blocks)).toBe(true);
  expect(views.result.views).toHaveLength(2);
  expect(views.result.views[0]).toBe(a);
  expect(views.result.views[1]).not.toBe(b);

  const reopened = new SubagentViews(views.result);
  expect(reopened.update(foldOf([...calls, { id: 'c', parent: 'b' }]).blocks)).toBe(false);
  expect(reopened.result).toBe(views.result);
  expect(reopened.update([])).toBe(true);
  expect(reopened.result.views).toEqual([]);
});

it('survives calls that are each other’s parents, and a call of an unknown form', () => {
  const views = viewsOf([
    { id: 'a', tool: 'Task', parent: 'b' },
    { id: 'b', tool: 'Task', parent: 'a' },
    { id: 'c', tool: 'Task' },
    { id: 'd', tool: 5 as unknown as string, parent: 'c' },
  ]);
  expect(views.map(({ id }) => id)).toEqual(['c']);
  expect(views[0]).toMatchObject({ task: '子任务', steps: [] });
});
