import type { Session } from '@qd/contracts/session.ts';
import { NetworkError } from '@qd/core/api/errors.ts';
import { createListeners } from '@qd/core/listeners.ts';
import type { ConnectionStatus } from '@qd/core/realtime/connection/connectionInfo.ts';
import { createStores } from '@qd/core/stores/index.ts';
import { setSessionRows } from '@qd/core/stores/rows.ts';
import { setLocalExecHint } from '@qd/core/stores/sessions.ts';
import { fakeSession } from '@qd/core/testing/fixtures.ts';
import type { ErrorRow, MediaRow, StatusRow, TimelineRow } from '@qd/core/timeline/rows.ts';
import { act, fireEvent, render, screen } from '@testing-library/react';
import { StrictMode } from 'react';
import { beforeEach, expect, it, vi } from 'vitest';
import type { AppServices } from '#app/appServices.ts';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { initI18n } from '#kit/text/language.ts';
import {
  NotesContext,
  PlusContext,
  UserContext,
  type NotesContextValue,
} from '../rows/rowContexts.ts';
import { RowView } from '../rows/RowView.tsx';
import { noteRenderers } from './index.ts';
import { PlanGateCard } from './PlanGateCard.tsx';
import { markRecovered } from './recoveredErrors.ts';

beforeEach(() => void initI18n({ initial: 'en' }));

const stores = createStores();
stores.sessions.upsertSessions([fakeSession()]);
const call = vi.fn();
const connection = createListeners<ConnectionStatus>();
const PIXEL = 'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7';

const realtime = { onStatusChange: connection.add };
const app = { stores, api: { call }, realtime } as unknown as AppServices;

function show(rows: readonly TimelineRow[], notes: NotesContextValue = {}) {
  return render(
    <AppServicesProvider value={app}>
      <UserContext value={{ sessionId: 's1' }}>
        <NotesContext value={notes}>
          {rows.map((row) => (
            <RowView key={row.key} row={row} renderers={noteRenderers} />
          ))}
        </NotesContext>
      </UserContext>
    </AppServicesProvider>,
  );
}

const buttonNames = () => screen.queryAllByRole('button').map(({ textContent }) => textContent);
const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }));

const error = (key: string, fields: Partial<ErrorRow> = {}): ErrorRow => ({
  key,
  kind: 'error',
  turnId: '1',
  text: 'The model is busy',
  ...fields,
});
const status = (key: string, fields: Partial<StatusRow>): StatusRow => ({
  key,
  kind: 'status',
  turnId: '1',
  variant: 'notice',
  text: 'Note',
  ...fields,
});

it('retries the last error only, and shows for good that the session has recovered', () => {
  vi.useFakeTimers();
  const resend = vi.fn();
  const rows = [error('e1'), error('e2')];
  const notes = { resend, resume: vi.fn(), retryKey: 'e2' };
  const { unmount } = show(rows, notes);
  expect(buttonNames()).toEqual(['Retry']);

  press('Retry');
  expect(resend).toHaveBeenCalledOnce();
  expect(screen.getByRole('button', { name: 'Retrying…' })).toMatchObject({ disabled: true });
  act(() => void vi.advanceTimersByTime(8000));
  expect(buttonNames()).toEqual(['Retry']);

  act(() => markRecovered('s1'));
  unmount();
  show(rows);
  expect([...document.querySelectorAll('.tl-err')].map(({ textContent }) => textContent)).toEqual([
    'This step couldn’t finishThe model is busy',
    'RecoveredReconnected. You can continue.',
  ]);
  vi.useRealTimers();
});

it('goes on after a usage limit where the agent stopped', () => {
  const notes = { resend: vi.fn(), resume: vi.fn(), retryKey: 'limit' };
  show([error('limit', { code: 'usage_limit' })], notes);
  press('Continue');
  expect(notes.resume).toHaveBeenCalledOnce();
  expect(notes.resend).not.toHaveBeenCalled();
  expect(buttonNames()).toEqual(['Continuing…']);
});

it('renews a timer, tells why it could not, and remembers that it did', async () => {
  const renewTimer = vi.fn().mockRejectedValueOnce(new NetworkError()).mockResolvedValue(undefined);
  const row = status('t1', { timer: { taskId: 'task', action: 'expiring', renewable: true } });
  const { unmount } = show([row], { renewTimer });
  await act(async () => press('Renew'));
  expect(screen.getByText(/^Couldn't renew: ./)).toBeTruthy();

  await act(async () => press('Renew'));
  expect(renewTimer).toHaveBeenCalledWith('task');
  unmount();
  show([row], { renewTimer });
  expect(screen.getByRole('note').textContent).toBe('NoteRenewed for 7 days');
});

it('offers to send again what an upgrade interrupted, once', () => {
  const resend = vi.fn();
  const rows = [status('up', { variant: 'runEnv', runEnv: 'upgraded' })];
  const { unmount } = show(rows, { resend });
  press('Resend');
  unmount();
  show(rows, { resend });
  expect(resend).toHaveBeenCalledOnce();
  expect(buttonNames()).toEqual([]);
});

it('asks for the folder at the last pause, for as long as the session needs it', () => {
  const offline = { variant: 'runEnv', runEnv: 'helper_offline' } as const;
  const rows = [status('p1', offline), status('p2', offline), status('n', {})];
  setSessionRows(stores.rows, 's1', rows);
  show(rows);
  const texts = () => screen.getAllByRole('note').map(({ textContent }) => textContent);
  expect(texts()).toEqual(['Note', 'Note', 'Note']);
  act(() => setLocalExecHint(stores.sessions, 's1', 'need_folder'));
  expect(texts()).toEqual(['Note', expect.stringContaining('folder isn’t linked'), 'Note']);
  act(() => setSessionRows(stores.rows, 's1', rows.slice(0, 1)));
  expect(texts()[0]).toContain('folder isn’t linked');
  act(() => setLocalExecHint(stores.sessions, 's1', undefined));
  expect(texts()).toEqual(['Note', 'Note', 'Note']);
});

it('promises that a paused turn goes on only while that is so', () => {
  const rows = [status('p1', { variant: 'runEnv', runEnv: 'helper_offline' })];
  setSessionRows(stores.rows, 's1', rows);
  show(rows);
  const textWhen = (fields: Partial<Session>, revision: number) => {
    act(() => stores.sessions.upsertSessions([fakeSession({ ...fields, revision })]));
    return screen.getByRole('note').textContent;
  };
  const offline = { state: 'paused', pause_reason: 'helper_offline' } as const;
  expect(textWhen(offline, 101)).toContain('continues automatically when it reconnects');
  expect(textWhen({ ...offline, auto_resume_on_reconnect: false }, 102)).toContain(
    'Send a message to continue',
  );
  expect(textWhen({ ...offline, disconnected_on: 'Mac' }, 103)).toContain('Disconnected on Mac');
  expect(textWhen({ state: 'idle' }, 104)).toBe('Note');
});

it.each([
  [{ to: 'm', source: 'BYOK', compacted: true }, 'Chat compacted — switched to Model M · BYOK'],
  [{ to: 'm', sourceRef: 'sub', source: '订阅' }, 'Switched to Model M · Work account'],
  [{ to: 'm', source: 'BYOK', sourceOnly: true, byokRef: 'own' }, 'Switched to BYOK'],
  [{ to: 'm', source: 'BYOK', sourceOnly: true, byokRef: 'managed' }, 'Switched to Plus'],
  [
    { to: 'm', compacted: false, compactResult: 'context_too_large' },
    'Switched to Model M · This chat is too long to compact. Try starting a new session',
  ],
] as const)('says of the switch %o: %s', (modelSwitch, text) => {
  show([status('m', { variant: 'modelSwitch', modelSwitch })], {
    modelName: (id) => `Model ${id.toUpperCase()}`,
    subscriptionName: () => 'Work account',
    managedByokIds: ['managed'],
  });
  expect(screen.getByRole('note').textContent).toBe(text);
});

it('asks for the address of a picture again when it has expired, once', async () => {
  const image = (fields: Partial<MediaRow['images'][number]>): MediaRow => ({
    key: 'media',
    kind: 'media',
    turnId: '1',
    messageId: 'm',
    images: [{ id: 'plots/a.png', kind: 'file', ...fields }],
  });
  call.mockImplementation(async () => ({ url: `data:,${call.mock.calls.length}` }));
  const { unmount } = show([image({})]);
  const picture = await screen.findByRole('img', { name: 'a.png' });
  expect(call).toHaveBeenCalledWith('preview.OpenFile', { project_id: 'p1', path: 'plots/a.png' });

  // Neither address holds a picture.
  await screen.findByText('Image unavailable');
  expect(picture.isConnected).toBe(false);
  expect(call).toHaveBeenCalledTimes(2);
  unmount();

  call.mockResolvedValue({ url: PIXEL });
  const again = show([image({ kind: 'image' })]);
  await screen.findByRole('img');
  again.unmount();
  show([image({ kind: 'image' })]);
  expect(screen.getByRole('img')).toMatchObject({ src: PIXEL });
  expect(call).toHaveBeenCalledTimes(3);
});

it('asks for a picture again that could not be had without a connection', async () => {
  const images: MediaRow['images'] = [{ id: 'away.png', kind: 'file' }];
  call.mockRejectedValueOnce(new NetworkError());
  await act(async () =>
    show([{ key: 'media', kind: 'media', turnId: '1', messageId: 'm', images }]),
  );
  expect(screen.getByText('Image unavailable')).toBeTruthy();
  call.mockResolvedValue({ url: PIXEL });
  await act(async () => connection.emit('open'));
  expect(screen.getByRole('img', { name: 'away.png' })).toHaveProperty('src', PIXEL);
});

const gate = (at: string | undefined, fields = {}) => (
  <StrictMode>
    <PlanGateCard clientMsgId="msg" at={at} card done={false} {...fields} />
  </StrictMode>
);

it('types the answer to a task that needs the plan while it is new, and only once', () => {
  vi.useFakeTimers({ now: Date.parse('2026-01-01T00:00:00Z') });
  render(gate('2025-12-31T23:58:59Z', { clientMsgId: 'old' }));
  expect(document.querySelector('.nw')).toBeNull();

  const { container, unmount } = render(gate('2026-01-01T00:00:30Z'));
  const letters = [...container.querySelectorAll<HTMLElement>('.cx-pl-ch')];
  const text = letters.map(({ textContent }) => textContent).join('');
  expect(letters[9]?.style.animationDelay).toBe('1100ms');
  const typedMs = 900 + Math.round((letters.length * 1000) / 45);
  const card = container.querySelector<HTMLElement>('.cx-plusc-card');
  expect(card?.style.animationDelay).toBe(`${typedMs + 200}ms`);

  act(() => void vi.advanceTimersByTime(typedMs + 2000));
  expect(container.querySelector('.cx-pl-lead')?.innerHTML).toBe(text);
  unmount();
  render(gate('2026-01-01T00:00:30Z'));
  expect(document.querySelector('.nw')).toBeNull();
  vi.useRealTimers();
});

it('offers the plan where the page can sell it', () => {
  const upgrade = vi.fn();
  const { rerender } = render(gate(undefined));
  expect(screen.getByRole('img').getAttribute('aria-label')).toBe(
    'OpenAI · Anthropic · DeepSeek · Gemini',
  );
  expect(buttonNames()).toEqual([]);
  rerender(<PlusContext value={{ upgrade }}>{gate(undefined)}</PlusContext>);
  press('Upgrade');
  expect(upgrade).toHaveBeenCalledWith('msg');
});
