/*
 * Checks that a replaced request settles its caller without reporting a source, and that only the
 * one still open can be finished.
 */
import { expect, it, vi } from 'vitest';
import { createSourceRequests } from './sourceRequests.ts';

it('lets whoever asked go on once the dialog is gone, also when another one takes its place', async () => {
  const requests = createSourceRequests();
  const current = () => requests.store.getState().request!;
  const [first, second] = [vi.fn(), vi.fn()];

  const earlier = requests.open({ kind: 'key', onDone: first });
  const replaced = current();
  const later = requests.open({ kind: 'sub', onDone: second });
  await earlier;
  // No longer the open request, so this neither calls `first` nor closes its successor.
  requests.finish(replaced);
  expect(current().kind).toBe('sub');

  requests.finish(current());
  await later;
  expect([first, second].map(({ mock }) => mock.calls.length)).toEqual([0, 1]);
  expect(requests.store.getState().request).toBeUndefined();
});
