import { expect, it } from 'vitest';
import { createRouteMemory } from './desktopRoute.ts';

it('asks for the direct route for ten minutes after the first mark', () => {
  let nowMs = 0;
  const memory = createRouteMemory({ now: () => nowMs });
  const request = { workspace_id: 'w1', mode: 'view' };
  expect(memory.withRoute(request)).toBe(request);
  expect(memory.markDirect('w1')).toBe(true);

  nowMs = 599_999;
  expect(memory.markDirect('w1')).toBe(false);
  expect(memory.withRoute(request)).toEqual({ ...request, route: 'direct' });
  expect(memory.preference('w2')).toBeUndefined();

  nowMs = 600_000;
  expect(memory.withRoute(request)).toBe(request);
});
