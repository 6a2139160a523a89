import { beforeEach, expect, it, vi } from 'vitest';
import { createReadMarker } from './readMarker.ts';

beforeEach(() => {
  vi.useFakeTimers();
  return () => vi.useRealTimers();
});

it('reports once a second what is read at the end of the transcript', () => {
  const session = { seq: 5, inView: true };
  const told: number[] = [];
  const marker = createReadMarker({
    latestSeq: () => session.seq,
    isEndInView: () => session.inView,
    listeners: [(seq) => told.push(seq) > 0],
  });
  const arrive = (seq: number) => {
    session.seq = seq;
    marker.update();
  };

  marker.update();
  for (const seq of [6, 7, 8]) arrive(seq);
  expect(told).toEqual([5]);
  vi.advanceTimersByTime(1000);
  expect(told).toEqual([5, 8]);

  session.inView = false;
  arrive(9);
  vi.advanceTimersByTime(5000);
  expect(told).toEqual([5, 8]);
  session.inView = true;
  marker.update();
  marker.update();
  expect(told).toEqual([5, 8, 9]);

  arrive(10);
  marker.stop();
  vi.advanceTimersByTime(5000);
  expect(told).toEqual([5, 8, 9]);
});

it('tells a listener later who was not there', () => {
  let isThere = false;
  const tell = vi.fn(() => isThere);
  const marker = createReadMarker({
    latestSeq: () => 5,
    isEndInView: () => true,
    listeners: [tell],
  });
  marker.update();
  isThere = true;
  vi.advanceTimersByTime(1000);
  marker.update();
  vi.advanceTimersByTime(1000);
  marker.update();
  expect(tell).toHaveBeenCalledTimes(2);
});
