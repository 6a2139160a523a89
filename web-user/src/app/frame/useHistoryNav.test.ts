/*
 * Replays short visit histories through `followNavigation` alone, so neither a router nor a
 * rendered hook is needed. Each row begins at a single entry, `start`, and gives the keys and
 * index that must be left after its last step.
 */
import { NavigationType } from 'react-router';
import { expect, it } from 'vitest';
import { followNavigation, type HistoryPosition } from './useHistoryNav.ts';

const { Push, Pop, Replace } = NavigationType;

it.each([
  {
    why: 'going on from an earlier page drops what lay ahead',
    steps: [
      [Push, 'a'],
      [Push, 'b'],
      [Pop, 'a'],
      [Push, 'c'],
    ],
    position: { keys: ['start', 'a', 'c'], i: 2 },
  },
  {
    why: 'back and forward move along the pages',
    steps: [
      [Push, 'a'],
      [Push, 'b'],
      [Pop, 'start'],
      [Pop, 'a'],
    ],
    position: { keys: ['start', 'a', 'b'], i: 1 },
  },
  {
    why: 'a redirect takes the place of its page',
    steps: [
      [Push, 'a'],
      [Replace, 'b'],
    ],
    position: { keys: ['start', 'b'], i: 1 },
  },
  {
    why: 'a page from before a reload leads nowhere',
    steps: [
      [Push, 'a'],
      [Pop, 'unknown'],
    ],
    position: { keys: ['unknown'], i: 0 },
  },
] as const)('$why', ({ steps, position }) => {
  const start: HistoryPosition = { keys: ['start'], i: 0 };
  // Each step begins from the position the last one returned. In the first row, going back to `a`
  // leaves index 1, so pushing `c` cuts off `b` and ends at index 2.
  expect(steps.reduce((at, [kind, key]) => followNavigation(at, key, kind), start)).toEqual(
    position,
  );
});
