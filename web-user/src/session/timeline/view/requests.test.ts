import { fakeEvent } from '@qd/core/testing/fixtures.ts';
import { expect, it, vi } from 'vitest';
import type { AppServices } from '#app/appServices.ts';
import { loadSuperseded } from './loadSuperseded.ts';
import { renewTimer } from './renewTimer.ts';

const apiWith = (call: (operation: string, body: Record<string, unknown>) => unknown) =>
  ({ call: vi.fn(async (operation, body) => call(operation, body)) }) as unknown as {
    call: ReturnType<typeof vi.fn> & AppServices['api']['call'];
  };

it('reads what an edit discarded, page by page', async () => {
  const events = [
    fakeEvent(3, 'message', { role: 'user', text: 'Before' }),
    fakeEvent(4, 'message', { role: 'user', text: 'Old' }, { superseded_by_seq: 8 }),
    fakeEvent(
      6,
      'message',
      { role: 'assistant', text: 'Answer', message_id: 'm' },
      { superseded_by_seq: 8 },
    ),
    fakeEvent(7, 'status', { status: 'messages_superseded' }),
    fakeEvent(8, 'message', { role: 'user', text: 'New' }),
  ];
  const api = apiWith((_operation, { since_seq: since }) => {
    const messages = events.filter(({ seq }) => seq > (since as number)).slice(0, 2);
    return { messages, has_more: true };
  });
  const rows = await loadSuperseded(api, 's1', 4, 8);
  expect(rows.map((row) => ('text' in row ? row.text : row.kind))).toEqual(['Old', 'answerChunk']);
  expect(api.call).toHaveBeenCalledTimes(2);
});

it('gives up on history without an end', async () => {
  const api = apiWith((_operation, { since_seq: since }) => ({
    messages: [fakeEvent((since as number) + 1, 'message', {})],
    has_more: true,
  }));
  await loadSuperseded(api, 's1', 1, 1000);
  expect(api.call).toHaveBeenCalledTimes(20);
});

it('renews a timer of the session, and says when it is gone', async () => {
  const timer = {
    task_id: 't1',
    scope: 'session',
    name: 'Check',
    spec: { prompt: 'Go' },
    enabled: true,
  };
  const api = apiWith(() => ({ items: [{ ...timer, scope: 'project' }, timer] }));
  await renewTimer(api, 's1', 't1');
  expect(api.call).toHaveBeenLastCalledWith(
    'schedule.UpsertSchedule',
    expect.objectContaining({ task_id: 't1', scope: 'session', renew: true }),
  );
  await expect(renewTimer(api, 's1', 't2')).rejects.toThrow('这个定时已不存在');
});
