/*
 * Runs the drawer hook in a small component, with a fake app, a real subagents store and a mocked
 * timeline. The tests change the store and then look at two things: what the page shows, and how
 * often the hook's owner was drawn again. They cover following a subagent, stopping it and finding
 * its row in the chat.
 */
import { NetworkError } from '@qd/core/api/errors.ts';
import type { SubagentView } from '@qd/core/domain/subagents/subagents.ts';
import { setSessionRows } from '@qd/core/stores/rows.ts';
import { setSessionSubagents } from '@qd/core/stores/subagents.ts';
import { fakeSubagent, fakeSubagents } from '@qd/core/testing/fixtures.ts';
import type { TimelineRow } from '@qd/core/timeline/rows.ts';
import { act, fireEvent, render, screen } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { ShellContextProvider, type ShellValue } from '#app/shell/index.ts';
import { initI18n, setLanguage } from '#kit/text/language.ts';
import type { DrawerSubagents } from '#panel/session-drawer/index.ts';
import { startFakeSessionApp, type FakeSessionAppOptions } from '#testing/fakeSessionApp.ts';
import type { TimelineHandle } from '../timeline/index.ts';
import { useSubagentDrawer } from './useSubagentDrawer.tsx';

beforeEach(() => void initI18n({ initial: 'en' }));

/**
 * Made once for the file, so the two functions are the same in each render and can't be the cause
 * of a new result.
 */
const drawer = { open: vi.fn(), hide: vi.fn() };

/** A drawer that shows the subagent `a` and who changed `src/a.ts`. */
function openDrawer(view: Partial<SubagentView>, answers?: FakeSessionAppOptions['answers']) {
  const { app, bodiesOf } = startFakeSessionApp({ answers });
  const scrollToKey = vi.fn(() => true);
  const showToast = vi.fn();
  const timeline = { current: { scrollToKey, scrollElement: null } as unknown as TimelineHandle };
  const seen: DrawerSubagents[] = [];
  // Merges over the first `view`, not over earlier changes: a field from a previous call is gone
  // unless it is passed again.
  const change = (fields: Partial<SubagentView>) => {
    const a = fakeSubagent('a', { ...view, ...fields });
    setSessionSubagents(app.stores.subagents, 's1', fakeSubagents(a));
  };
  // Fills the store before the first render, so that even `seen[0]` knows the subagent.
  change({});

  function Drawer() {
    const agents = useSubagentDrawer({ sessionId: 's1', drawer, timeline, canStop: true });
    // One entry per render of the owner; the length tells whether a store change reached it.
    seen.push(agents);
    return (
      <>
        {agents.render('a')}
        {agents.source?.('src/a.ts')}
      </>
    );
  }
  render(
    <AppServicesProvider value={app}>
      <ShellContextProvider value={{ showToast } as Partial<ShellValue> as ShellValue}>
        <Drawer />
      </ShellContextProvider>
    </AppServicesProvider>,
  );
  return { app, bodiesOf, change, scrollToKey, showToast, seen };
}

const step = { key: 's', kind: 'run', text: { zh: '运行 npm test', en: 'Ran npm test' } } as const;

it('follows a subagent, in the language of the interface, without a new drawer', () => {
  const { change, seen } = openDrawer({
    startedAt: 1000,
    taskMsg: { zh: '子任务', en: 'Subtask' },
  });
  expect(seen[0]!.face('a')).toMatchObject({ label: 'Coral', title: 'Subagent Coral · Subtask' });
  // No file has been changed yet, so the author falls back to the main agent.
  expect(screen.getByRole('img').dataset.by).toBe('main');

  act(() =>
    change({
      status: 'stopped',
      result: 'All done',
      steps: [{ ...step, status: 'done', endedAt: 60_600 }],
      files: [{ path: '/data/src/a.ts' }],
      endedAt: 61_000,
    }),
  );
  // Measured from the subagent's start: 60,600 − 1,000 = 59,600 ms, which rounds to 60 s and so
  // reads "1m 0s".
  expect(screen.getByRole('listitem').textContent).toBe('Ran npm test1m 0s');
  expect(screen.queryByText('All done')).toBeNull();
  // The subagent's whole path `/data/src/a.ts` now matches the relative `src/a.ts`.
  expect(screen.getByRole('img', { name: 'Coral' }).dataset.by).toBe('a');
  // Status, steps and files have changed, but not the id, name or task, so the owner was not drawn
  // a second time.
  expect(seen).toHaveLength(1);

  act(() => setLanguage('zh'));
  expect(screen.getByRole('listitem').textContent).toBe('运行 npm test1 分 0 秒');
});

it('stops a subagent, and says so when that fails', async () => {
  const { bodiesOf, showToast, change } = openDrawer(
    {},
    { 'session.StopSubagent': () => Promise.reject(new NetworkError('Down')) },
  );
  // The async `act` lets the rejected request settle before the toast is looked for.
  await act(async () => void fireEvent.click(screen.getByRole('button', { name: 'Stop' })));
  expect(bodiesOf('session.StopSubagent')).toEqual([{ session_id: 's1', tool_call_id: 'a' }]);
  expect(showToast).toHaveBeenCalledWith(expect.stringMatching(/^Couldn’t stop: ./));
  act(() => change({ status: 'done' }));
  expect(screen.queryByRole('button', { name: 'Stop' })).toBeNull();
});

it('leads to the row of the chat that shows a subagent among others', () => {
  const { app, scrollToKey } = openDrawer({});
  // Subagent `a` appears twice: inside the group of the first row, and in a row of its own that is
  // marked as grouped. The jump must go to the first, though that row's own `toolCallId` is `b`.
  const rows = [
    { kind: 'subagent', key: 'first', toolCallId: 'b', group: ['b', 'a'] },
    { kind: 'subagent', key: 'second', toolCallId: 'a', grouped: true },
  ] as TimelineRow[];
  setSessionRows(app.stores.rows, 's1', rows);
  fireEvent.click(screen.getByRole('button', { name: 'Show in chat' }));
  expect(scrollToKey).toHaveBeenCalledWith('first', 'center');
});
