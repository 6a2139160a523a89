import { act, render } from '@testing-library/react';
import { MemoryRouter, useLocation } from 'react-router';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { heldThreadStore, type HeldThread } from '#app/heldThreads.ts';
import { typedOf } from '#app/typed/index.ts';
import type { WorkspaceState } from '#app/workspace/index.ts';
import { WorkspaceContext } from '#app/workspace/workspaceContext.ts';
import { startFakeSessionApp } from '#testing/fakeSessionApp.ts';
import { HeldThreadResume } from './HeldThreadResume.tsx';

const { app } = startFakeSessionApp();
const store = heldThreadStore(typedOf(app.platform.storage), 'u1');
const reload = vi.fn(async () => {});
const thread: HeldThread = { id: 'local_1', title: 'Hi', group: '', unpaid: true, msgs: [] };

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  act(() => store.set(null));
});

function Path() {
  return <p data-testid="path">{useLocation().pathname}</p>;
}

function open(first: { loaded: boolean; unpaid: boolean }) {
  const view = (plan: object) => (
    <AppServicesProvider value={app}>
      <MemoryRouter>
        <WorkspaceContext value={{ plan: { ...plan, reload } } as unknown as WorkspaceState}>
          <HeldThreadResume shell={{ userId: 'u1' }}>
            <Path />
          </HeldThreadResume>
        </WorkspaceContext>
      </MemoryRouter>
    </AppServicesProvider>
  );
  const { rerender, getByTestId } = render(view(first));
  return {
    setPlan: (plan: { loaded: boolean; unpaid: boolean }) => rerender(view(plan)),
    path: () => getByTestId('path').textContent,
  };
}

const unpaid = { loaded: true, unpaid: true };
const paid = { loaded: true, unpaid: false };

it.each([
  { why: 'paid while the page was open', first: unpaid, held: thread, path: '/held' },
  { why: 'paid on another page', first: paid, held: thread, path: '/held' },
  { why: 'held when the plan was thought paid', held: { ...thread, unpaid: false }, path: '/held' },
  { why: 'some files are lost', held: { ...thread, lostFiles: true as const }, path: '/' },
  { why: 'nothing is held', held: null, path: '/' },
])('leads to the held chat once there is a plan: $why', ({ first = unpaid, held, path }) => {
  store.set(held);
  const page = open(first);
  page.setPlan(paid);
  expect(page.path()).toBe(path);
  expect(store.get()?.resume).toBe(path === '/held' ? true : undefined);
});

it('asks for a while whether a chat from before has been paid for, and never for a new one', () => {
  store.set(thread);
  const page = open(unpaid);
  act(() => void vi.advanceTimersByTime(10 * 60_000));
  expect(reload).toHaveBeenCalled();
  reload.mockClear();
  act(() => void vi.advanceTimersByTime(10 * 60_000));
  expect(reload).not.toHaveBeenCalled();
  page.setPlan(paid);

  act(() => store.set(null));
  open(unpaid);
  act(() => store.set(thread));
  act(() => void vi.advanceTimersByTime(60_000));
  expect(reload).not.toHaveBeenCalled();
});
