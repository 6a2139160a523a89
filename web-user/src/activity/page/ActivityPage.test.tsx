import { fakeSession } from '@qd/core/testing/fixtures.ts';
import { act, fireEvent, render, screen } from '@testing-library/react';
import { MemoryRouter, useLocation } from 'react-router';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { initI18n } from '#kit/text/language.ts';
import { startFakeSessionApp } from '#testing/fakeSessionApp.ts';
import { ActivityPage } from './ActivityPage.tsx';

const running = fakeSession({
  ...{ title: 'Tea shop', state: 'running', project_id: 'p1' },
  last_activity_at: '2026-01-01T00:00:00Z',
});

async function openPage(address: string) {
  const { app, bodiesOf } = startFakeSessionApp({
    answers: {
      'session.ListRecentSessions': ({ state }) => ({
        sessions: state === undefined || state === 'running' ? [running] : [],
      }),
    },
  });
  let search = '';
  function Head() {
    search = useLocation().search;
    return null;
  }
  render(
    <MemoryRouter initialEntries={[address]}>
      <AppServicesProvider value={app}>
        <ActivityPage
          call={app.api.call}
          Head={Head}
          projects={[{ project_id: 'p1', name: 'Harbor' }]}
          sessions={[running]}
          userName="ann"
          titleOf={({ title = '' }) => title}
        />
      </AppServicesProvider>
    </MemoryRouter>,
  );
  await pass(0);
  const asked = () => bodiesOf('session.ListRecentSessions').length;
  return { app, asked, search: () => search };
}

const pass = (ms: number) => act(async () => vi.advanceTimersByTimeAsync(ms));

beforeEach(() => {
  vi.useFakeTimers({ now: Date.parse('2026-01-01T00:02:00Z') });
  initI18n({ initial: 'en' });
});
afterEach(() => void vi.useRealTimers());

it('drops a task that leaves the chosen state, without asking again', async () => {
  const { app, asked } = await openPage('/activity?state=active');
  expect(screen.getByRole('link').textContent).toBe('ATea shopann · 2 min ago · HarborRunning');
  act(() => app.stores.sessions.upsertSessions([{ ...running, state: 'idle', revision: 2 }]));
  expect(screen.queryByRole('link')).toBeNull();
  screen.getByText('No matching chats');
  expect(asked()).toBe(4);
});

it('drops a task that is deleted elsewhere', async () => {
  const { app } = await openPage('/activity');
  screen.getByRole('link');
  act(() => app.stores.sessions.removeSession(running.session_id));
  expect(screen.queryByRole('link')).toBeNull();
});

it('counts no archived tasks, which only the service knows', async () => {
  await openPage('/activity?time=all&state=archived');
  screen.getByRole('radio', { name: 'Harbor' });
  fireEvent.click(screen.getByRole('radio', { name: 'Running' }));
  screen.getByRole('radio', { name: 'Harbor 1' });
});

it('searches once the user stops typing, and keeps the other filters in the address', async () => {
  const { asked, search } = await openPage('/activity?time=all');
  const field = screen.getByLabelText('Search chats');
  for (const value of ['t', 'te', 'tea']) {
    fireEvent.change(field, { target: { value } });
    await pass(200);
  }
  expect(asked()).toBe(1);
  await pass(50);
  expect(asked()).toBe(2);
  fireEvent.click(screen.getByRole('radio', { name: 'Harbor 1' }));
  await pass(0);
  expect([asked(), search()]).toEqual([3, '?time=all&project=p1']);
});
