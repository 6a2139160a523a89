import { afterAll, expect, it, vi } from 'vitest';
import { fakeEvent } from '../../testing/fixtures.ts';

// Files share their modules: one that was loaded before would not be the watched one.
vi.resetModules();
vi.doMock('./rows.ts', { spy: true });
const { buildRows } = await import('./rows.ts');
const { TimelineDeriver } = await import('./timelineDeriver.ts');
afterAll(() => {
  vi.doUnmock('./rows.ts');
  vi.resetModules();
});

it.each([
  { what: 'thoughts', type: 'thinking', payload: { text: 'Hm', duration_ms: 4000 } },
  { what: 'thoughts without text', type: 'thinking', payload: { text: '', duration_ms: 4000 } },
  { what: 'subagents', type: 'tool', payload: { tool: 'Task', phase: 'started' } },
])('makes rows of no more than two blocks for one of a thousand $what', ({ type, payload }) => {
  const next = (seq: number) =>
    fakeEvent(seq, type, { ...payload, message_id: `m${seq}`, tool_call_id: `c${seq}` });
  const deriver = new TimelineDeriver({ blockEvents: 10 });
  deriver.append([fakeEvent(1, 'status', { status: 'turn_started' })]);
  deriver.append(Array.from({ length: 1000 }, (_, at) => next(at + 2)));

  vi.mocked(buildRows).mockClear();
  for (const seq of [1002, 1003]) {
    deriver.append([next(seq)]);
    const items = vi.mocked(buildRows).mock.calls.flatMap(([part]) => part);
    expect(items.length).toBeGreaterThan(0);
    expect(items.length).toBeLessThanOrEqual(20);
    vi.mocked(buildRows).mockClear();
  }
});
