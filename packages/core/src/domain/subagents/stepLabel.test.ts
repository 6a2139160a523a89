import type { ToolPayload } from '@qd/contracts/events.ts';
import { describe, expect, it } from 'vitest';
import { stepLabel, subagentStepKind } from './stepLabel.ts';
import { normalizeToolName } from './toolName.ts';

const call = (fields: Partial<ToolPayload>): ToolPayload => ({
  tool_call_id: 't1',
  tool: 'Bash',
  ...fields,
});

it.each([
  ['EXEC', 'Bash'],
  ['mcp__qd_local__bash', 'Bash'],
  ['mcp__qd_local__Screenshot', 'mcp__qd_local__Screenshot'],
  ['MCP__qd_local__bash', 'MCP__qd_local__bash'],
  ['constructor', 'constructor'],
])('normalizeToolName of %s is %s', (name, canonical) => {
  expect(normalizeToolName(name)).toBe(canonical);
});

describe('stepLabel', () => {
  it.each<Partial<ToolPayload> & { label: string }>([
    { input: { command: '# build\ncd app && npm test | tail' }, label: 'Ran npm test' },
    { tool: 'shell', input: 'make || true', label: 'Ran make' },
    { input: { command: 'x'.repeat(100) }, label: `Ran ${'x'.repeat(80)}…` },
    { input: { command: '# nothing' }, label: 'Run command' },
    { tool: 'read', path: 'src/app/', label: 'Read app' },
    { tool: 'Read', input: { file_path: '/a/b.ts' }, label: 'Read b.ts' },
    { tool: 'Read', label: 'Read file' },
    { tool: 'apply_patch', input: { path: 'a.ts' }, label: 'Edited a.ts' },
    { tool: 'WebSearch', input: { query: 'cats' }, label: 'Searched cats' },
    { tool: 'WebFetch', input: { url: 'https://a.b/c' }, label: 'Opened a.b/c' },
    { tool: 'Task', input: { description: 'Look' }, label: 'Delegated subtask Look' },
    { tool: 'TodoWrite', input: { description: 'x' }, label: 'Update task list' },
    { tool: 'NotebookRead', input: { path: 'n.ipynb' }, label: 'NotebookRead n.ipynb' },
    { tool: 'Other', input: { pattern: 1, url: 'u' }, label: 'Other' },
    { tool: 'Agent', subagent: {}, label: 'Subagent' },
    {
      tool: 'Agent',
      subagent: { task_type: 'local_workflow', workflow_name: 'ship', description: 'v2' },
      label: 'Workflow ship: v2',
    },
  ])('of $tool with $input is "$label"', ({ label, ...fields }) => {
    expect(stepLabel(call(fields)).en).toBe(label);
  });
});

it.each<Partial<ToolPayload> & { kind: string }>([
  { tool: 'Task', phase: 'failed', kind: 'agent' },
  { tool: 'Edit', phase: 'failed', kind: 'warn' },
  { tool: 'write', kind: 'edit' },
  { tool: 'NotebookRead', kind: 'read' },
  { tool: 'mcp__qd_local__Screenshot', kind: 'shot' },
  { tool: 'LS', kind: 'other' },
])('a $phase call of $tool is a step of kind $kind', ({ kind, ...fields }) => {
  expect(subagentStepKind(call(fields))).toBe(kind);
});
