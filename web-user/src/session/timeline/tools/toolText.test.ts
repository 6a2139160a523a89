/*
 * Checks the texts made from tool calls: title, chip, shown output, right-edge note, group summary
 * and step title. The cases build small payloads and compare exact wording, mostly in English, so
 * a change to the texts shows up here as well as one to the logic. The last test guards the time
 * that trimming an output takes.
 */
import type { ToolPayload } from '@qd/contracts/events.ts';
import { describe, expect, it } from 'vitest';
import { cpuTimeMs } from '#testing/cpuTime.ts';
import { toolKindOf } from './toolKind.ts';
import {
  outputText,
  shownText,
  stepTitle,
  toolActivitySummary,
  toolChipText,
  toolMeta,
  toolTitle,
} from './toolText.ts';

/**
 * A case that names no tool is a `Bash` call, and one that names no phase has none.
 */
const call = (fields: Partial<ToolPayload>): ToolPayload => ({
  tool_call_id: 't1',
  tool: 'Bash',
  ...fields,
});

// The order of the checks shows in some rows: `shot` in a command wins over `npm test`, and a
// description is used only when no command is left. For `make`, the leading `cd` is dropped first
// and then the first line is taken. A command that isn't text, such as 5, falls through to the
// general word.
it.each<Partial<ToolPayload> & { kind: string; title: string }>([
  { tool: 'mcp__qd_local__write', path: 'a.ts', kind: 'edit', title: 'a.ts' },
  { tool: 'NotebookEdit', input: { notebook_path: 'n.ipynb' }, kind: 'edit', title: 'n.ipynb' },
  { tool: 'Read', input: { file_path: 'a/Logo.PNG' }, kind: 'image', title: 'a/Logo.PNG' },
  { tool: 'read', kind: 'read', title: 'read' },
  { tool: 'Grep', input: { pattern: '', path: 'src' }, kind: 'search', title: 'src' },
  { tool: 'WebFetch', input: { url: 'https://a.b/c' }, kind: 'web', title: 'a.b/c' },
  { input: { command: 'cd "my app" &&\nmake  \nls' }, kind: 'run', title: 'make' },
  { input: 'npm test > shot.txt', kind: 'shot', title: 'npm test > shot.txt' },
  { input: { command: 'npx jest' }, kind: 'test', title: 'npx jest' },
  { input: { command: '<4096 字符>', description: ' Build ' }, kind: 'run', title: 'Build' },
  { input: { command: 5 }, kind: 'run', title: 'Command' },
  { tool: 'mcp__web__takeScreenshot', kind: 'shot', title: 'Command' },
  { tool: 'mcp__qd_local__tidy', kind: 'other', title: 'mcp__qd_local__tidy' },
])('$tool with $input is of kind $kind, titled "$title"', ({ kind, title, ...fields }) => {
  const tool = call(fields);
  expect([toolKindOf(tool), toolTitle(tool, 'en')]).toEqual([kind, title]);
});

it('names a file without its folder, and a long one by its two ends', () => {
  // The file's name has 43 characters. The chip keeps 15 from the start and 12 from the end, so
  // the extension stays readable.
  const path = `src/${'a'.repeat(20)}${'b'.repeat(20)}.ts`;
  expect(toolChipText(call({ tool: 'Edit', path }), 'en')).toBe(
    `${'a'.repeat(15)}…${'b'.repeat(9)}.ts`,
  );
});

it('shows what an edit is to change until that has brought something back', () => {
  const edit = { old_string: 'a\n', new_string: 'b\n\nc\n' };
  const shown = (fields: Partial<ToolPayload>) => shownText(call({ tool: 'Edit', ...fields }));
  // The line break at the end of `a` adds no line of its own, but the empty line between `b` and
  // `c` gets its mark.
  expect(shown({ input: edit })).toBe('-a\n+b\n+\n+c');
  // The second edit has no `old_string`, so it adds no `-` line and no gap.
  expect(shown({ input: { edits: [edit, { new_string: 'd' }] } })).toBe('-a\n+b\n+\n+c\n+d');
  expect(shown({ tool: 'Write', input: { content: 'a' } })).toBe('+a');
  expect(shown({ input: edit, output: 'Refused' })).toBe('Refused');
  expect(shown({ input: { file_path: 'a' } })).toBe('');
});

describe('the note at the right edge', () => {
  const changes = { add: 2, del: 0 };

  // The first rule that fits decides: a running call has no note even after 3 seconds, and a
  // failed edit still shows its counts when they are known. An empty line between two matches is
  // counted, hence 3. Seconds below 10 keep one decimal, so 9.96 becomes `10.0s` while 10.4
  // becomes `10s`.
  it.each<Partial<ToolPayload> & { seconds?: number; note: unknown }>([
    { phase: 'output', seconds: 3, note: undefined },
    { interrupted: true, phase: 'failed', note: 'Interrupted' },
    { tool: 'Edit', phase: 'failed', note: changes },
    { phase: 'finished', exit_code: 2, note: 'Failed' },
    { tool: 'Read', output: 'x\n'.repeat(12_345), note: '12,345 lines' },
    { tool: 'Read', output: 'x', note: '1 line' },
    { tool: 'Grep', output: '\n', note: undefined },
    { tool: 'Glob', output: 'a\n\nb\r\n', note: '3 matches' },
    { seconds: 9.96, note: '10.0s' },
    { seconds: 10.4, note: '10s' },
    { seconds: 0, note: undefined },
    { tool: 'WebFetch', seconds: 2, output: 'x', note: undefined },
  ])('of $tool ($phase, $seconds s) is $note', ({ seconds, note, ...fields }) => {
    // With 0 or no seconds `endAt` is left out, so these cases stand for a call whose end isn't
    // known.
    const endAt = seconds && new Date(seconds * 1000).toISOString();
    const times = { at: '1970-01-01T00:00:00Z', endAt: endAt || undefined };
    expect(toolMeta({ tool: call(fields), ...times }, changes, 'en')).toEqual(note);
  });
});

describe('the summary of a group', () => {
  const sum = (...tools: Partial<ToolPayload>[]) => {
    // Calls that work on no file are counted by their id, so each needs its own; with a shared
    // one, two commands would count as one.
    const calls = tools.map((tool, index) => call({ tool_call_id: `t${index}`, ...tool }));
    return [toolActivitySummary(calls, 'zh'), toolActivitySummary(calls, 'en')];
  };

  it('counts each file once, and kinds in the order of their first call', () => {
    const read = { tool: 'Read', path: 'a' };
    expect(sum(read, read, { tool: 'Edit', path: 'b' }, { input: 'ls' })).toEqual([
      '读取了 1 个文件，修改了 1 个文件，运行了 1 条命令',
      'Read 1 file, edited 1 file, ran 1 command',
    ]);
  });

  it('doesn’t count what came to nothing', () => {
    const refused = { tool: 'Edit', path: 'b', phase: 'failed' } as const;
    expect(sum({ tool: 'Read', path: 'a' }, refused)[1]).toBe('Read 1 file');
    expect(sum(refused)).toEqual(['编辑 b', 'Edit b']);
    // The exit code shows that the command ran, so it is counted although it failed.
    expect(sum({ phase: 'failed', exit_code: 1 })[1]).toBe('Ran 1 command');
  });

  it('tells delegated work from other tools', () => {
    expect(sum({ tool: 'Task' })).toEqual(['委派了 1 个子任务', 'Delegated 1 subtask']);
    // All three calls are of kind `other`. Two of them are delegated, which leaves 3 - 2 = 1 for
    // the other tools.
    expect(sum({ tool: 'Task' }, { tool: 'x' }, { tool: 'y', subagent: {} })[1]).toBe(
      'Used 1 tool, delegated 2 subtasks',
    );
  });
});

it('shows a step’s title unless it was made of the names of tools that are known', () => {
  const title = '调用 exec';
  // A title is dropped only if it has this source, matches the known names, and at least one call
  // is of a kind other than `other`. The cases below break one condition at a time; `executor`
  // merely starts with a known name.
  const made = { title, title_source: 'tool_summary' };
  expect(stepTitle({ title }, [call({})])).toBe(title);
  expect(stepTitle(made, [call({})])).toBeUndefined();
  expect(stepTitle(made, [call({ tool: 'x' })])).toBe(title);
  expect(stepTitle({ ...made, title: '调用 executor' }, [call({})])).toBe('调用 executor');
  expect(stepTitle({ ...made, title: 'mcp__qd_local__x' }, [call({})])).toBeUndefined();
});

it('cuts the end off an output that is made to take long', () => {
  // The long run stands before `b`, so it must stay: 1 + 200,000 + 1 characters, without the last
  // line break. A search that tried again from each break in the run would take far too long.
  const output = `a${'\n'.repeat(200_000)}b\n`;
  expect(cpuTimeMs(() => outputText({ output }))).toBeLessThan(500);
  expect(outputText({ output })).toHaveLength(200_002);
});
