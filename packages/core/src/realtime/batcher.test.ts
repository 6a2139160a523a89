import { expect, it, vi } from 'vitest';
import { createFakeScheduler } from '../testing/fakeScheduler.ts';
import { FrameBatcher } from './batcher.ts';

it('hands on a burst once per frame', async () => {
  const scheduler = createFakeScheduler();
  const flush = vi.fn((items: readonly number[]) => {
    if (items.includes(1)) batcher.push(3);
  });
  const batcher = new FrameBatcher<number>(scheduler, flush);
  batcher.push(1);
  batcher.push(2);
  await scheduler.advance(16);
  expect(flush.mock.calls).toEqual([[[1, 2]]]);
  await scheduler.advance(16);
  expect(flush.mock.calls).toEqual([[[1, 2]], [[3]]]);
  expect(scheduler.pendingCount()).toBe(0);
});

it('waits a second at most where no frames come', async () => {
  const scheduler = createFakeScheduler();
  const flush = vi.fn();
  const batcher = new FrameBatcher({ ...scheduler, frame: vi.fn() }, flush);
  batcher.push('a');
  await scheduler.advance(500);
  batcher.push('b');
  await scheduler.advance(500);
  expect(flush.mock.calls).toEqual([[['a', 'b']]]);
});

it('reports a failed flush with its items and goes on', () => {
  const error = new Error('Odd');
  const flush = vi.fn().mockImplementationOnce(() => {
    throw error;
  });
  const onError = vi.fn();
  const batcher = new FrameBatcher(createFakeScheduler(), flush, { onError });
  batcher.push('a');
  batcher.flushNow();
  expect(onError).toHaveBeenCalledWith(error, ['a']);
  batcher.push('b');
  batcher.flushNow();
  expect(flush).toHaveBeenLastCalledWith(['b']);
});

it('drops what waits when it is disposed, and takes nothing more', async () => {
  const scheduler = createFakeScheduler();
  const flush = vi.fn();
  const batcher = new FrameBatcher(scheduler, flush);
  batcher.push('a');
  batcher.dispose();
  batcher.push('b');
  expect([batcher.size, scheduler.pendingCount()]).toEqual([0, 0]);
  batcher.flushNow();
  expect(flush).not.toHaveBeenCalled();
});
