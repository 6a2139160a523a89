/*
 * Checks how untyped answers and events of the computer's program become link views, and how those
 * views are merged. The builders make raw input with snake_case keys, and most tests read the
 * result through the parser, so parsing and merging are tested together. Where nothing should
 * change, the tests use `toBe`, because returning the very same list is part of the contract.
 */
import { describe, expect, it } from 'vitest';
import {
  applyLocalExecEvent,
  isInstructionFileMiss,
  mergeLocalExecViews,
  parseLocalExecStatus,
  type LocalExecView,
} from './execViews.ts';

const session = (session_id: string, fields: object = {}) => ({
  session_id,
  state: 'connected',
  ...fields,
});
const request = (request_id: string, fields: object = {}) => ({
  session_id: 'a',
  kind: 'request',
  entry: { request_id, op: 'exec', ...fields },
});
const viewsOf = (...sessions: object[]) => parseLocalExecStatus({ sessions });
const idsOf = (views: readonly LocalExecView[]) =>
  views[0]?.requests.map(({ requestId }) => requestId);

it('takes what it can read from the program and leaves out the rest', () => {
  // Only the first entry survives: its `duration_ms` is not a number and becomes null, and its
  // missing status becomes 'running'. The second has no `request_id` and the third is no record,
  // so both are dropped.
  const entries = [{ request_id: 'r', op: 'read', duration_ms: 'long' }, { op: 'read' }, null];
  // A negative count becomes 0 and a reason that isn't text becomes null, yet the link stays. An
  // unknown state or a missing `session_id` drops the whole link.
  const views = viewsOf(
    session('a', { running: -1, background: 2, reason: 5, requests: entries }),
    session('b', { state: 'asleep' }),
    { state: 'connected' },
  );
  expect(views).toEqual([
    {
      sessionId: 'a',
      scope: '',
      state: 'connected',
      reason: null,
      running: 0,
      background: 2,
      requests: [{ requestId: 'r', op: 'read', summary: '', status: 'running', durationMs: null }],
    },
  ]);
  expect(parseLocalExecStatus('down')).toEqual([]);
});

it('follows events: a state makes a link, a request only joins one', () => {
  const none: readonly LocalExecView[] = [];
  expect(applyLocalExecEvent(none, request('r1'))).toBe(none);
  const state = { session_id: 'a', kind: 'state', state: 'offline', reason: 'network' };
  let views = applyLocalExecEvent(none, state);
  expect(views).toMatchObject([{ sessionId: 'a', state: 'offline', reason: 'network' }]);

  // The list holds 200, so the 201st request pushes out r1 and leaves r2 as the oldest. The second
  // r2 then replaces that entry where it stands, so the length stays 200 and r2 stays first.
  for (let n = 1; n <= 201; n += 1) views = applyLocalExecEvent(views, request(`r${n}`));
  views = applyLocalExecEvent(views, request('r2', { status: 'failed' }));
  expect(idsOf(views)?.length).toBe(200);
  expect(views[0]?.requests[0]).toMatchObject({ requestId: 'r2', status: 'failed' });
  expect(applyLocalExecEvent(views, { session_id: 'a', kind: 'weather' })).toBe(views);
});

describe('the machine as a whole', () => {
  // Both links are stopped and rank the same, so the merge keeps whichever comes first. The two
  // orders below show that 'exec_disabled' wins even when 'replaced' is first, and the third row
  // shows that a connected link outranks both.
  const disabled = session('a', { state: 'stopped', reason: 'exec_disabled' });
  const replaced = session('b', { state: 'stopped', reason: 'replaced', scope: 'custom' });
  it.each([
    { sessions: [disabled, replaced], state: 'stopped', reason: 'exec_disabled' },
    { sessions: [replaced, disabled], state: 'stopped', reason: 'exec_disabled' },
    { sessions: [disabled, session('c')], state: 'connected', reason: null },
  ])('is $state for $reason', ({ sessions, state, reason }) => {
    expect(mergeLocalExecViews(viewsOf(...sessions))).toMatchObject({ state, reason });
  });

  it('has a scope only when all links share it', () => {
    const [a, b] = [session('a', { scope: 'custom' }), session('b', { scope: 'project' })];
    expect(mergeLocalExecViews(viewsOf(a, replaced))?.scope).toBe('custom');
    expect(mergeLocalExecViews(viewsOf(a, b))?.scope).toBe('');
  });
});

it.each([
  { summary: 'src\\CLAUDE.md', errorCode: 'not_found', isMiss: true },
  { summary: '/srv/AGENTS.md', errorCode: undefined, isMiss: true },
  { summary: 'CLAUDE.md', errorCode: 'denied', isMiss: false },
  { summary: 'README.md', errorCode: 'not_found', isMiss: false },
])('hides a miss of $summary ($errorCode): $isMiss', ({ summary, errorCode, isMiss }) => {
  // A failed read without an error code counts as a miss too, while 'denied' is a real failure
  // that must stay visible.
  const read = { requestId: 'r', op: 'read', status: 'failed', durationMs: 1, summary, errorCode };
  expect(isInstructionFileMiss(read)).toBe(isMiss);
});
