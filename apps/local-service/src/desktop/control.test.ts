/*
 * Checks on a simulated clock when the chats are told that the user had control of the desktop.
 * One session is running and one is idle, so the tests also show who is told.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { createState } from '../state.ts';
import { createControl } from './control.ts';

const WORKSPACE = 'w1';

function startControl() {
  // Has to come before createState, which is handed Date.now: the service's clock and its timeouts
  // then move together, starting at 0.
  vi.useFakeTimers({ now: 0 });
  onTestFinished(() => void vi.useRealTimers());
  const state = createState({ now: Date.now });
  const addChat = (session_id: string, working: 'running' | 'idle') =>
    state.addSession({ session_id, workspace_id: WORKSPACE, state: working });
  const [working, resting] = [addChat('s1', 'running'), addChat('s2', 'idle')];
  const notes = () => working.events.map(({ payload }) => payload);
  return { control: createControl(state), notes, resting };
}

const noteOf = (duration_seconds: number) => ({
  status: 'desktop_control_ended',
  desktop_control: { duration_seconds },
});

it('tells the chats at work that the user was there, once that one stays away', () => {
  const { control, notes, resting } = startControl();
  control.take(WORKSPACE, 'u1');
  vi.advanceTimersByTime(60_000);
  control.end(WORKSPACE);
  expect(control.holds(WORKSPACE, 1)).toBe(false);
  // Goes past the 15 seconds in which a user may return. The note still says 60, since the
  // duration is fixed when control ends.
  vi.advanceTimersByTime(60_000);
  expect(notes()).toEqual([noteOf(60)]);
  expect(resting.events).toEqual([]);
});

it('says nothing of a page that was only loaded again', () => {
  const { control, notes } = startControl();
  control.take(WORKSPACE, 'u1');
  for (let reload = 0; reload < 3; reload += 1) {
    vi.advanceTimersByTime(60_000);
    control.end(WORKSPACE);
    vi.advanceTimersByTime(5_000);
    control.take(WORKSPACE, 'u1');
  }
  vi.advanceTimersByTime(60_000);
  expect(notes()).toEqual([]);
  control.end(WORKSPACE);
  vi.advanceTimersByTime(60_000);
  // Three rounds of 60 + 5 seconds and a last 60 make 255: each return keeps the first start time.
  expect(notes()).toEqual([noteOf(255)]);
});
