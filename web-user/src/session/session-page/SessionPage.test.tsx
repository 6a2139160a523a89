import type { SocketEvent } from '@qd/contracts/realtime.ts';
import type { Session } from '@qd/contracts/session.ts';
import { createStore } from '@qd/core/stores/store.ts';
import { fakeEvent, fakeSession } from '@qd/core/testing/fixtures.ts';
import { act, render, screen } from '@testing-library/react';
import { StrictMode } from 'react';
import { MemoryRouter, Route, Routes, useLocation } from 'react-router';
import { beforeEach, expect, it, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { NoticeProvider } from '#app/notices/index.ts';
import { PlatformProvider } from '#app/platform/PlatformProvider.tsx';
import { ServicesProvider } from '#app/services/ServicesProvider.tsx';
import { ShellContextProvider, type ShellValue } from '#app/shell/index.ts';
import { WorkspaceContext, type WorkspaceState } from '#app/workspace/workspaceContext.ts';
import { initI18n } from '#kit/text/language.ts';
import { startFakeSessionApp, type FakeSessionAppOptions } from '#testing/fakeSessionApp.ts';
import { ApprovalDock } from '../approvals/dock/ApprovalDock.tsx';
import { registerApprovalIntervention } from '../approvals/dock/registerApprovalIntervention.tsx';
import { ApprovalRow } from '../approvals/row/ApprovalRow.tsx';
import { SubagentGroupRow } from '../subagents/SubagentGroupRow.tsx';
import { SessionDock } from './SessionDock.tsx';
import { SessionPage } from './SessionPage.tsx';

vi.mock('../approvals/dock/ApprovalDock.tsx', { spy: true });
vi.mock('../approvals/row/ApprovalRow.tsx', { spy: true });
vi.mock('../subagents/SubagentGroupRow.tsx', { spy: true });
vi.mock('./SessionDock.tsx', { spy: true });

beforeEach(() => void initI18n({ initial: 'en' }));

interface OpenOptions extends FakeSessionAppOptions {
  session?: Partial<Session>;
  /** Of the navigation that leads to the page. */
  state?: object;
}

async function openPage({ session, state, answers, cached }: OpenOptions = {}) {
  const record = fakeSession({ session_id: 's1', title: 'Harbor', ...session });
  const page = startFakeSessionApp({
    cached,
    answers: { 'session.GetSession': () => record, ...answers },
  });
  const { app, services } = page;
  const userEvents = { on: () => () => {} };
  /** Called by the header each time that it is drawn, which is when the page is. */
  const runLocation = vi.fn(() => null);
  const platform = { ...app.platform, slots: { runLocation } };
  const workspace = {
    ...{ user: { user_id: 'u1' }, workspace: { workspace_id: 'w1' }, env: { state: 'running' } },
    ...{ ready: true, plan: { gated: false, summary: null }, reloadEnv: async () => {} },
  };
  const sessions = createStore({ lists: {} });
  const shell = {
    ...{ projects: { data: [] }, sessions, actionTick: 0 },
    ...{ showToast: () => {}, reloadSessions: async () => {}, openDrawer: () => {} },
  };
  let history: unknown;
  function Location() {
    history = useLocation().state;
    return null;
  }

  render(
    <StrictMode>
      <MemoryRouter initialEntries={[{ pathname: '/sessions/s1', state }]}>
        <PlatformProvider platform={platform}>
          <ServicesProvider services={{ ...services, userEvents } as unknown as typeof services}>
            <AppServicesProvider value={app}>
              <WorkspaceContext value={workspace as unknown as WorkspaceState}>
                <ShellContextProvider value={shell as unknown as ShellValue}>
                  <NoticeProvider>
                    <Location />
                    <Routes>
                      <Route path="/sessions/:sessionId" element={<SessionPage sessionId="s1" />} />
                    </Routes>
                  </NoticeProvider>
                </ShellContextProvider>
              </WorkspaceContext>
            </AppServicesProvider>
          </ServicesProvider>
        </PlatformProvider>
      </MemoryRouter>
    </StrictMode>,
  );
  await act(() => page.scheduler.advance(0));
  return { ...page, runLocation, historyState: () => history };
}

it('isn’t drawn for the words that the agent writes, nor are its requests and subagents', async () => {
  const { app, backfill, deliver, stream, runLocation } = await openPage({
    session: { state: 'running' },
  });
  act(() => void registerApprovalIntervention(app.registries));
  await act(() => backfill(fakeEvent(1, 'message', { role: 'user', text: 'Go' })));
  await act(() =>
    deliver([
      fakeEvent(2, 'status', { status: 'turn_started', turn: 1 }),
      fakeEvent(3, 'approval', { approval_id: 'a1', kind: 'permission', tool: 'Bash' }),
      fakeEvent(4, 'status', { status: 'approval_resolved', approval_id: 'a1', decision: 'allow' }),
      fakeEvent(5, 'approval', { approval_id: 'a2', kind: 'desktop_help', detail: 'Sign in' }),
      fakeEvent(6, 'tool', { tool_call_id: 't1', tool: 'Task', phase: 'started' }),
    ]),
  );
  const piece = (text: string) =>
    ({
      type: 'message',
      payload: { message_id: 'm', role: 'assistant', text, delta: true },
    }) as SocketEvent;
  await act(() => stream(piece('It')));

  const requests = [vi.mocked(ApprovalDock), vi.mocked(ApprovalRow)];
  const parts = [runLocation, ...requests, vi.mocked(SubagentGroupRow)];
  await vi.waitFor(() => {
    for (const part of parts) expect(part).toHaveBeenCalled();
  });
  // A request that has only just come is drawn once more when it takes clicks.
  await act(() => new Promise((resolve) => void setTimeout(resolve, 1000)));
  for (const part of parts) part.mockClear();
  for (let index = 0; index < 200; index += 1) await act(() => stream(piece(` ${index}`)));
  await vi.waitFor(() => screen.getByText(/ 199$/));
  for (const part of parts) expect(part).not.toHaveBeenCalled();

  // A changed file is news for the page, and yet its parts get the same chat.
  const dock = vi.mocked(SessionDock);
  const { chat } = dock.mock.lastCall![0];
  dock.mockClear();
  const edit = { tool_call_id: 't2', tool: 'Edit', input: { file_path: 'a.ts' } };
  await act(() =>
    deliver([
      fakeEvent(7, 'tool', { ...edit, phase: 'started' }),
      fakeEvent(8, 'tool', { ...edit, phase: 'finished' }),
    ]),
  );
  await vi.waitFor(() => expect(dock).toHaveBeenCalled());
  for (const [props] of dock.mock.calls) expect(props.chat).toBe(chat);
});

it('opens at the first request that waits in the chat, and turns to those that come later', async () => {
  const asked = (seq: number) =>
    fakeEvent(seq, 'approval', { approval_id: `a${seq}`, kind: 'desktop_help' });
  const { app, backfill, deliver } = await openPage({ cached: [asked(1)] });
  act(() => void registerApprovalIntervention(app.registries));
  await screen.findByRole('region', { name: 'Needs your input' });
  await act(() => backfill(asked(2), asked(3)));
  await screen.findByText('1 / 3');
  await act(() => deliver([asked(4)]));
  await screen.findByText('4 / 4');
});

it('lets messages wait for an answer until it is given, whatever the chat has heard of it', async () => {
  const { app, backfill, deliver } = await openPage({
    session: { state: 'running' },
    answers: { 'session.AnswerApproval': () => ({}) },
  });
  act(() => void registerApprovalIntervention(app.registries));
  await act(() => backfill(fakeEvent(1, 'message', { role: 'user', text: 'Go' })));
  const request = { approval_id: 'a1', kind: 'permission', tool: 'Bash' };
  await act(() => deliver([fakeEvent(2, 'approval', request)]));
  const composer = screen.getByRole<HTMLTextAreaElement>('textbox', { name: 'Message' });
  await vi.waitFor(() => expect(composer.placeholder).toBe('Sent after you answer'));

  const allow = await screen.findByRole('button', { name: 'Allow' });
  // In its first moment it takes no click.
  while (allow.isConnected) {
    allow.click();
    await act(() => new Promise((resolve) => void setTimeout(resolve, 100)));
  }
  await vi.waitFor(() => expect(composer.placeholder).toBe('Ask for follow-up changes'));
});

it('shows what was written before the chat was there, and how each is on its way', async () => {
  const refused = () => Promise.reject(new Error('down'));
  const waiting: unknown[] = [];
  const queue = async (message: object) => {
    waiting.push(message);
    return { queued: true };
  };
  const answers: ((message: object) => Promise<object>)[] = [refused, async () => ({}), queue];
  const { app, bodiesOf, historyState } = await openPage({
    state: { focusComposer: true },
    answers: {
      'session.SendMessage': (message: object) => answers.shift()!(message),
      'session.ListQueuedMessages': () => ({ items: [...waiting] }),
    },
  });
  act(() => {
    for (const [id, text] of Object.entries({ m1: 'First', m2: 'Second', m3: 'Third' })) {
      void app.outbox.send('s1', id, text);
    }
  });
  const sent = () => bodiesOf('session.SendMessage').map(({ clientMsgId }) => clientMsgId);
  await vi.waitFor(() => expect(sent()).toEqual(['m1', 'm2', 'm3']));
  expect(historyState()).toBe(null);
  expect(document.activeElement).toBe(screen.getByRole('textbox', { name: 'Message' }));
  const retry = await screen.findByRole('button', { name: 'Retry' });
  const queued = () => screen.getByRole('list', { name: 'Queued messages' }).textContent;
  expect(queued()).not.toContain('First');

  // Nothing but the answer tells that it waits, while the connection comes back.
  answers.push(queue);
  await userEvent.click(retry);
  await vi.waitFor(() => expect(queued()).toContain('First'));
});

it('says why a chat can’t be opened, and opens it when it can', async () => {
  let isDown = true;
  await openPage({
    answers: {
      'session.GetSession'() {
        if (isDown) throw new Error('Nobody home');
        return fakeSession({ session_id: 's1', title: 'Harbor' });
      },
    },
  });
  await screen.findByText('Couldn’t load the session: Nobody home');
  isDown = false;
  await userEvent.click(screen.getByRole('button', { name: 'Retry' }));
  await screen.findByRole('button', { name: 'Rename chat: Harbor' });
});
