import type { ApprovalPayload } from '@qd/contracts/approval.ts';
import type { ApprovalItem } from '@qd/core/domain/fold/timelineItem.ts';
import { act, renderHook } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { useDelayedApprovals } from './revealDelay.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const item = (id: string, fields: Partial<ApprovalPayload> = {}): ApprovalItem => ({
  kind: 'approval',
  key: id,
  approval: { approval_id: id, kind: 'permission', ...fields },
  resolved: false,
});

it('holds back what a rule of the task may answer, for as long as it takes to do so', async () => {
  const early = item('early');
  const { result, rerender } = renderHook(
    ({ items, delays }) => useDelayedApprovals(items, delays),
    { initialProps: { items: [early], delays: false } },
  );
  const ids = () => result.current.map(({ key }) => key);
  const mail = item('mail', { action: { type: 'send_email' } });
  const items = [early, item('new'), mail, item('question', { kind: 'question' })];
  rerender({ items, delays: true });
  expect(ids()).toEqual(['early', 'mail', 'question']);

  await act(() => vi.advanceTimersByTimeAsync(599));
  rerender({ items: [...items, item('newer')], delays: true });
  expect(ids()).toEqual(['early', 'mail', 'question']);
  await act(() => vi.advanceTimersByTimeAsync(2));
  expect(ids()).toEqual(['early', 'new', 'mail', 'question']);

  // What was settled stays, whatever becomes of the rule.
  rerender({ items: [...items, item('newer')], delays: false });
  expect(ids()).not.toContain('newer');
  rerender({ items, delays: false });
  expect(result.current).toBe(items);
});

it('holds nothing back for longer when the clock is set back meanwhile', async () => {
  const items = [item('new')];
  const { result } = renderHook(() => useDelayedApprovals(items, true));
  expect(result.current).toEqual([]);
  vi.setSystemTime(Date.now() - 3_600_000);
  await act(() => vi.advanceTimersByTimeAsync(700));
  expect(result.current).toEqual(items);
});
