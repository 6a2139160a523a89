/*
 * Renders one SpawnCard with six calls against a fake app whose answers cover the ways a
 * sub-session can be found or not. It checks the rows once the answers are in, then a change of
 * state, a click and the number of requests.
 */
import { NetworkError, toApiError } from '@qd/core/api/errors.ts';
import { fakeSession } from '@qd/core/testing/fixtures.ts';
import { act, fireEvent, render, screen } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { startFakeSessionApp } from '#testing/fakeSessionApp.ts';
import { initI18n } from '#kit/text/language.ts';
import { SpawnCard } from './SpawnCard.tsx';

beforeEach(() => void initI18n({ initial: 'en' }));

const ANSWERS: Record<string, () => unknown> = {
  running: () => fakeSession({ session_id: 'running', state: 'running', title: 'Port it' }),
  deleted: () => fakeSession({ state: 'deleted' }),
  // Only this error means that the session is gone. The network error below says nothing about it,
  // so that row must keep its title and stay clickable.
  missing: () => Promise.reject(toApiError(404, { code: 'NOT_FOUND' })),
  offline: () => Promise.reject(new NetworkError()),
};

it('tells how each sub-session stands, and never calls one deleted that it could not ask for', async () => {
  const { app, bodiesOf, emitState } = startFakeSessionApp({
    answers: { 'session.GetSession': ({ session_id }) => ANSWERS[String(session_id)]?.() },
  });
  // Already in the store, so it must be shown without a request.
  app.stores.sessions.upsertSessions([
    fakeSession({ session_id: 'known', state: 'waiting', title: 'Known' }),
  ]);
  const focus = vi.fn();
  app.bus.handle('session.focus', focus);

  const spawn = (session_id: string | undefined) => ({
    tool_call_id: session_id ?? 'none',
    tool: 'session_spawn',
    output: { session_id, title: `The ${session_id}` },
  });
  const ids = ['known', 'running', 'deleted', 'missing', 'offline', undefined];
  render(
    <AppServicesProvider value={app}>
      <SpawnCard tools={ids.map(spawn)} />
    </AppServicesProvider>,
  );
  const card = screen.getByRole('group', { name: 'Spawned 6 sub-sessions' });
  // Until the answer comes, the row has the title that the agent gave and no status.
  expect(screen.getByRole('button', { name: 'The running' })).toBeTruthy();
  // Lets the pending answers settle and the rows render again.
  await act(async () => {});

  expect([...card.querySelectorAll('.cap-sk')].map(({ textContent }) => textContent)).toEqual([
    'KnownNeeds approval',
    'Port itRunning',
    'Sub-session deleted',
    'Sub-session deleted',
    'The offline',
    'The undefined',
  ]);
  const buttons = screen.getAllByRole('button');
  // Deleted and never started sub-sessions aren't buttons, which leaves three of the six.
  expect(buttons.map(({ ariaLabel }) => ariaLabel)).toEqual([
    'Known: Needs approval',
    'Port it: Running',
    'The offline',
  ]);
  // A state event alone must update the row, without another request.
  act(() => emitState({ session_id: 'running', type: 'idle', payload: {} }));
  expect(buttons[1]?.ariaLabel).toBe('Port it: Done');
  fireEvent.click(buttons[2]!);
  expect(focus).toHaveBeenCalledWith({ sessionId: 'offline' });
  // Four of the six ids are asked for: "known" is in the store, and the last call has no id.
  expect(bodiesOf('session.GetSession')).toHaveLength(4);
});
