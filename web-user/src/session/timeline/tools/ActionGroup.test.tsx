/*
 * Renders action groups through ActionGroupRow and checks the text of their buttons, from the
 * group's line down to the output of a single call. The `group` helper builds a row out of partial
 * calls and wraps it in a fake platform and a live-run context, so a test states only what matters
 * to it. Rerendering with changed calls plays the part of a run that moves on.
 */
import type { ToolPayload } from '@qd/contracts/events.ts';
import type { StepRecord } from '@qd/core/domain/fold/timelineItem.ts';
import type { ActionGroupRow as Row } from '@qd/core/timeline/rows.ts';
import { act, fireEvent, render, screen } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { PlatformProvider } from '#app/platform/PlatformProvider.tsx';
import { fakePlatform } from '#testing/fakePlatform.ts';
import { initI18n } from '#kit/text/language.ts';
import { LiveRunContext, NO_DIFFS, type LiveRun } from '../rows/rowContexts.ts';
import { ActionGroupRow } from './ActionGroupRow.tsx';

const writeText = vi.fn(async () => {});
const platform = fakePlatform({ clipboard: { writeText, readText: async () => '' } });

/**
 * Goes into the ids of the calls, such as "2.0". The open state is kept under the first call's id,
 * so a new number lets each test begin with a closed group.
 */
let groups = 0;
beforeEach(() => {
  initI18n({ initial: 'en' });
  // What is open stays open for as long as the page lives.
  groups += 1;
});

interface Options {
  step?: StepRecord;
  lastRunDiffs?: LiveRun['lastRunDiffs'];
}

function group(tools: Partial<ToolPayload>[], { step, lastRunDiffs = NO_DIFFS }: Options = {}) {
  const row: Row = {
    key: 'g',
    kind: 'actionGroup',
    turnId: '1',
    stepId: '',
    toolTimes: {},
    step,
    tools: tools.map((tool, index) => ({
      tool_call_id: `${groups}.${index}`,
      tool: 'Bash',
      ...tool,
    })),
  };
  const run = { isLive: () => true, livePlans: [], label: { zh: '', en: '' }, lastRunDiffs };
  return (
    <PlatformProvider platform={platform}>
      <LiveRunContext value={run}>
        <ActionGroupRow row={row} />
      </LiveRunContext>
    </PlatformProvider>
  );
}

/**
 * `textContent` joins the parts of a line without spaces, hence expectations such as "command1
 * failed".
 */
const lines = () => screen.getAllByRole('button').map(({ textContent }) => textContent);
const openGroup = () => fireEvent.click(screen.getAllByRole('button')[0]!);

it('says what goes on, and then what was done', () => {
  const read = { tool: 'Read', path: 'src/a.ts' };
  const run = { input: 'node tools/import.js' };
  // Only the second call has a phase that counts as running, so its verb and command make up the
  // label.
  const { rerender } = render(group([read, { ...run, phase: 'output' }]));
  expect(lines()).toEqual(['Running node tools/import.js']);

  rerender(group([read, run]));
  expect(lines()).toEqual(['Read 1 file, ran 1 command']);
  rerender(group([read, { ...run, exit_code: 1 }]));
  expect(lines()).toEqual(['Read 1 file, ran 1 command1 failed']);

  // The calls are finished here, yet the step says it is running, and the step wins.
  const step = { title: 'Import', status: 'running' };
  rerender(group([read, run], { step }));
  expect(screen.getByText('Import').className).toContain('qd-shim');
  rerender(group([read, run], { step: { ...step, status: 'completed', added: 3 } }));
  expect(lines()).toEqual(['Import+3']);
});

it('counts changed lines once for each file, at its last edit', () => {
  const edit = { tool: 'Edit', path: '/code/src/a.ts' };
  const diffs = [
    { path: 'a.ts', patch: '@@ @@\n+other' },
    { path: 'src/a.ts', patch: '@@ @@\n+x\n+y\n-z' },
  ];
  // Two edits of one file and one write make 2 files. The count of `src/a.ts` goes to the second
  // edit, `b.ts` has no diff and so no count, and the shorter path `a.ts` must not be taken for
  // the edited file.
  const tools = [edit, edit, { tool: 'Write', path: './b.ts' }];
  const { rerender } = render(group(tools, { lastRunDiffs: { keys: ['g'], diffs } }));
  openGroup();
  expect(lines()).toEqual(['Edited 2 files+2 −1', 'Edita.ts', 'Edita.ts+2 −1', 'Editb.ts']);

  // The row's key is "g", so diffs listed for another row must not show.
  rerender(group(tools, { lastRunDiffs: { keys: ['other'], diffs } }));
  expect(lines()).toEqual(['Edited 2 files', 'Edita.ts', 'Edita.ts', 'Editb.ts']);
});

it('opens a call’s output, and copies all of it', async () => {
  const command = 'cd web && npm test';
  const output = 'ok\nfine\n+ added\n  ✗ refused\n\n';
  // The second call has no output, and its line can't be opened.
  const { container } = render(group([{ input: { command }, output }, { input: '<12 字符>' }]));
  expect(lines()).toHaveLength(1);
  openGroup();

  const [, line, empty] = screen.getAllByRole<HTMLButtonElement>('button');
  expect(empty).toMatchObject({ disabled: true, ariaExpanded: null });
  expect(line?.querySelector('.chip')).toMatchObject({
    textContent: 'npm test',
    dataset: { tip: command },
  });
  fireEvent.click(line!);
  const well = container.querySelector('pre > span');
  // The well drops the blank lines at the end of the output, but the copy below must still have
  // them.
  expect([...(well?.children ?? [])].map(({ textContent }) => textContent)).toEqual([
    command,
    'ok\nfine\n+ added\n  ✗ refused',
  ]);
  expect(well?.querySelector('.bad')?.textContent).toBe('  ✗ refused');
  // Copying is asynchronous, so `act` waits for the updates that follow it.
  await act(async () => void fireEvent.click(screen.getByRole('button', { name: 'Copy' })));
  expect(writeText).toHaveBeenCalledWith(`$ ${command}\n${output}`);
});

it('keeps open what the user has opened while its row is out of the page', () => {
  const { unmount } = render(group([{ input: 'make' }]));
  openGroup();
  unmount();
  // The same ids as before the unmount, so the group comes back open: its own line and one call.
  render(group([{ input: 'make' }]));
  expect(lines()).toHaveLength(2);
});
