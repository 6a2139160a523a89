/*
 * Follows one session through three turns and checks that the changed files switch together with
 * the turn they belong to. Rows are added to the store step by step, while the hook under test and
 * useAnswers render side by side, so each result pairs a file with the last result row of the same
 * render.
 */
import { fakeSession } from '@qd/core/testing/fixtures.ts';
import { setSessionRows } from '@qd/core/stores/rows.ts';
import type { TimelineRow } from '@qd/core/timeline/rows.ts';
import { act, renderHook, waitFor } from '@testing-library/react';
import { expect, it } from 'vitest';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { startFakeSessionApp } from '#testing/fakeSessionApp.ts';
import { useAnswers } from '../../timeline/view/useAnswers.ts';
import { useLastTurnFiles } from './useLastTurnFiles.ts';

/**
 * The first two characters of the key name the turn: t1u belongs to t1.
 */
const row = (kind: string, key: string, fields = {}) =>
  ({ kind, key, turnId: key.slice(0, 2), ...fields }) as unknown as TimelineRow;
const edit = (key: string) =>
  row('actionGroup', key, { tools: [{ tool: 'Edit', phase: 'finished' }] });

it('never shows the files of one turn as those of another', async () => {
  const answers = ['first.ts', 'second.ts', 'second.ts'];
  const { app, bodiesOf } = startFakeSessionApp({
    answers: { 'project.SessionDiff': () => ({ files: [{ path: answers.shift() }] }) },
  });
  let rows = [row('user', 't1u'), edit('t1e'), row('result', 't1r')];
  const show = (...added: TimelineRow[]) => {
    rows = [...rows, ...added];
    // The render reads the variable rows too, so it is assigned before the store is told.
    act(() => setSessionRows(app.stores.rows, 's1', rows));
  };
  show();
  const session = fakeSession();
  const { result } = renderHook(
    () => {
      const files = useLastTurnFiles({ session, historyReady: true, turnEnds: 0 });
      return { path: files?.[0]?.path, at: useAnswers(rows, false, {}).lastResult };
    },
    {
      wrapper: ({ children }) => <AppServicesProvider value={app}>{children}</AppServicesProvider>,
    },
  );
  await waitFor(() => expect(result.current).toEqual({ path: 'first.ts', at: 't1r' }));

  show(row('user', 't2u'));
  // Lets pending work finish, so that a needless request would be counted below.
  await act(async () => {});
  expect(bodiesOf('project.SessionDiff')).toHaveLength(1);
  // The first edit after t1r moves the turn's starting point from none to t1r, which calls for new
  // data.
  show(edit('t2e'));
  await waitFor(() => expect(result.current).toEqual({ path: 'second.ts', at: undefined }));

  show(row('result', 't2r'));
  // The edit count falls from 1 to 0 here, but the starting point remains t1r, so the files stay
  // in view while they are asked for again.
  expect(result.current).toEqual({ path: 'second.ts', at: 't2r' });
  // A turn without edits moves the starting point to t2r, and the files of the second turn go at
  // once.
  show(row('user', 't3u'), row('result', 't3r'));
  expect(result.current).toEqual({ path: undefined, at: 't3r' });
});
