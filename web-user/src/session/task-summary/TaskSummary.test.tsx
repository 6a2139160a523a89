/*
 * Draws the summary and its button together, as on a page, with a fake app behind them, and runs
 * in a real browser because widths decide what is shown. The helper fills the stores with two
 * subagents and a plan; the answers given to it stand for the service. The tests cover when the
 * card shows by itself, how changes are told in three cases, and where each entry leads.
 */
import type { Session } from '@qd/contracts/session.ts';
import { NetworkError } from '@qd/core/api/errors.ts';
import { setSessionRows } from '@qd/core/stores/rows.ts';
import { setSessionSubagents } from '@qd/core/stores/subagents.ts';
import { fakeSession, fakeSubagent, fakeSubagents } from '@qd/core/testing/fixtures.ts';
import type { TimelineRow } from '@qd/core/timeline/rows.ts';
import { render, screen } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { initI18n } from '#kit/text/language.ts';
import { startFakeSessionApp, type FakeSessionAppOptions } from '#testing/fakeSessionApp.ts';
import { TaskSummary } from './TaskSummary.tsx';
import { TaskSummaryButton } from './TaskSummaryButton.tsx';

// Starts each test in a narrow window; the one that needs a wide window sets it itself.
beforeEach(async () => {
  initI18n({ initial: 'en' });
  await page.viewport(414, 896);
});

/**
 * Gives each drawing a session of its own. The state of summaries is kept in a module, by session
 * id, so a card opened in one test would otherwise still be open in the next.
 */
let count = 0;

function drawSummary(
  answers: FakeSessionAppOptions['answers'],
  fields: Partial<Session> = {},
  width?: number,
) {
  count += 1;
  const session = fakeSession({ session_id: `summary-${count}`, title: 'Tea', ...fields });
  const { session_id: sessionId } = session;
  const { app, bodiesOf } = startFakeSessionApp({ answers });
  const a1 = fakeSubagent('a1', { task: 'Prices', status: 'done' });
  const a2 = fakeSubagent('a2', { order: 2, status: 'failed' });
  setSessionSubagents(app.stores.subagents, sessionId, fakeSubagents(a1, a2));
  const plan = {
    kind: 'plan',
    items: [{ title: 'Prices', active_title: 'Looking at prices', status: 'in_progress' }],
  };
  setSessionRows(app.stores.rows, sessionId, [plan as unknown as TimelineRow]);

  // The panel stays closed throughout, so it never makes the card close.
  const drawer = { state: { open: false, tabs: [] } };
  const show = {
    showChanges: vi.fn(),
    showFiles: vi.fn(),
    openFile: vi.fn(),
    openSubagent: vi.fn(),
  };
  render(
    <AppServicesProvider value={app}>
      <TaskSummaryButton sessionId={sessionId} drawer={drawer} />
      <div className="page-main" style={{ width }}>
        <TaskSummary session={session} drawer={drawer} turnEnds={0} {...show} />
      </div>
    </AppServicesProvider>,
  );
  // `card` is a function because the region may not be there yet: it looks again on each call and
  // throws until it finds one.
  return { app, bodiesOf, show, card: () => screen.getByRole('region', { name: 'Task summary' }) };
}

async function openSummary(answers: FakeSessionAppOptions['answers'], fields?: Partial<Session>) {
  // In a page as narrow as this one, it doesn't show by itself.
  const summary = drawSummary(answers, fields, 656);
  await userEvent.click(screen.getByRole('button', { name: 'Task summary' }));
  return summary;
}

it.each([
  { width: 1000, pressed: 'true' },
  { width: 656, pressed: 'false' },
])('covers no text by itself: in $width px, shown is $pressed', async ({ width, pressed }) => {
  // The window is the same for both rows, so only the width of the page inside it decides.
  await page.viewport(1200, 800);
  drawSummary({}, {}, width);
  expect(screen.getByRole('button', { name: 'Task summary' }).ariaPressed).toBe(pressed);
});

const lost = () => {
  throw new NetworkError();
};
/**
 * One line removed and two added, which is the "+2 −1" expected below.
 */
const files = [{ path: 'a.ts', status: 'modified', patch: '@@ -1 +1,2 @@\n-a\n+b\n+c' }];

// An answer without `files` means that there are none and says so. A failed request leaves the row
// without any figure, as nothing is known.
it.each([
  { when: 'there are some', diff: () => ({ files }), text: 'Changes+2 −1' },
  { when: 'there are none', diff: () => ({}), text: 'ChangesNone' },
  { when: 'the service can’t be reached', diff: lost, text: 'Changes' },
])('tells of changes only what is known when $when', async ({ diff, text }) => {
  const { bodiesOf } = await openSummary({ 'project.SessionDiff': diff });
  await vi.waitFor(() => {
    expect(bodiesOf('project.SessionDiff')).toHaveLength(1);
    expect(screen.getByRole('button', { name: /^Changes/ }).textContent).toBe(text);
  });
});

it('leads to what it sums up, and to nothing unsafe', async () => {
  // One source for each way out: no address at all, an address that must not be opened, a path in
  // the project and a web address.
  const items = [
    { kind: 'upload', attachment_id: 'u1', title: 'menu.png', content_type: 'image/png' },
    { kind: 'web', url: 'javascript:alert(1)', title: 'Odd page' },
    { kind: 'file', url: 'src/tea.ts', title: 'tea.ts' },
    { kind: 'issue', url: 'https://tea.example/1', title: 'Issue 1' },
  ];
  // A local device doesn't tell its changes, and the pull request's address is one that must not
  // become a link.
  const { card, show, app, bodiesOf } = await openSummary(
    { 'session.ListSessionSources': () => ({ items }) },
    { pull_request: { number: 7, url: 'javascript:alert(1)' }, tool_exec_site: 'local_device' },
  );
  await screen.findByText('Odd page');
  // It fades in.
  await vi.waitFor(card);
  // None of the one step is finished, and the step in progress goes by its `active_title`.
  expect(card().textContent).toContain('Plan0 / 1Looking at prices');
  expect(card().textContent).toContain('1 done · 1 failed');
  expect(card().textContent).not.toContain('PR #7');
  // For a local device the changes aren't even asked for.
  expect(bodiesOf('project.SessionDiff')).toEqual([]);

  const openExternal = vi.spyOn(app.platform, 'openExternal').mockReturnValue();
  for (const name of [...items.map(({ title }) => title), 'View all', 'Open subagent Coral']) {
    await userEvent.click(screen.getByRole('button', { name }));
  }
  // Three calls to show the files: the upload without an address, the odd page, whose script
  // address is not opened, and "View all". The subagent is opened by its id, not its name.
  expect([show.showFiles.mock.calls.length, show.openSubagent.mock.calls]).toEqual([3, [['a1']]]);
  expect(show.openFile.mock.calls).toEqual([['src/tea.ts']]);
  expect(openExternal.mock.calls).toEqual([['https://tea.example/1']]);

  // Closing removes the focused button with its card, so the focus must land on the button that
  // opens it again.
  await userEvent.click(screen.getByRole('button', { name: 'Close task summary' }));
  expect(document.activeElement).toBe(screen.getByRole('button', { name: 'Task summary' }));
});
