import type { SessionState } from '@qd/contracts/session.ts';
import { createListeners } from '@qd/core/listeners.ts';
import type { ConnectionStatus } from '@qd/core/realtime/connectionInfo.ts';
import { createStore } from '@qd/core/stores/store.ts';
import { fakeSession } from '@qd/core/testing/fixtures.ts';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { createUserEventRouter } from '../services/userEvents.ts';
import type { ShellSessionsState, ShellSessionsStore } from './createShellSessions.ts';
import { keepSessionsFresh } from './keepSessionsFresh.ts';

let stop = () => {};

function follow(project = '', state: SessionState = 'idle') {
  const statuses = createListeners<ConnectionStatus>();
  const realtime = {
    open: vi.fn(),
    connectionStatus: 'open' as ConnectionStatus,
    onStatusChange: statuses.add,
  };
  const reloadChanged = vi.fn(async () => {});
  const store = createStore<ShellSessionsState>({
    lists: { [project]: [fakeSession({ state })] },
    isLoaded: true,
  });
  stop = keepSessionsFresh({
    sessions: { ...store, reloadChanged, receive: vi.fn() } as unknown as ShellSessionsStore,
    userEvents: createUserEventRouter(),
    realtime,
    followedProjects: () => new Set(['followed']),
  });
  const setStatus = (status: ConnectionStatus) => {
    realtime.connectionStatus = status;
    statuses.emit(status);
  };
  return { reloadChanged, setStatus };
}

function showPage(isShown: boolean): void {
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(!isShown);
  document.dispatchEvent(new Event('visibilitychange'));
}

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  stop();
  vi.useRealTimers();
});

it('catches up after a lost connection, and after a minute out of sight', () => {
  const { reloadChanged, setStatus } = follow();
  setStatus('open');
  expect(reloadChanged).not.toHaveBeenCalled();
  setStatus('reconnecting');
  setStatus('open');
  expect(reloadChanged).toHaveBeenCalledTimes(1);

  showPage(false);
  vi.advanceTimersByTime(59_999);
  showPage(true);
  expect(reloadChanged).toHaveBeenCalledTimes(1);
  showPage(false);
  vi.advanceTimersByTime(60_000);
  showPage(true);
  expect(reloadChanged).toHaveBeenCalledTimes(2);
});

it.each([
  { project: '', status: 'open', asks: false, why: 'chats report by themselves' },
  { project: '', status: 'reconnecting', asks: true, why: 'nothing is reported' },
  { project: 'followed', status: 'open', asks: false, why: 'the project reports' },
  { project: 'other', status: 'open', asks: true, why: 'the project doesn’t report' },
  { project: 'other', status: 'open', state: 'idle', asks: false, why: 'nothing goes on' },
  { project: 'other', status: 'open', isHidden: true, asks: false, why: 'nobody looks' },
] as const)('asks every 15 seconds: $asks, when $why', ({ project, status, asks, ...rest }) => {
  const { state = 'running', isHidden = false } = {
    state: undefined,
    isHidden: undefined,
    ...rest,
  };
  const { reloadChanged, setStatus } = follow(project, state);
  setStatus(status);
  showPage(!isHidden);
  vi.advanceTimersByTime(15_000);
  expect(reloadChanged).toHaveBeenCalledTimes(asks ? 1 : 0);
});
