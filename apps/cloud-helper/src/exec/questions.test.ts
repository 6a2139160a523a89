import { expect, it, vi } from 'vitest';
import { createQuestions } from './questions.ts';

it('takes no answer within a minute for a refusal, and says that the question is over', async () => {
  vi.useFakeTimers();
  const emit = vi.fn();
  const questions = createQuestions(emit);
  const answer = questions.ask({ sessionId: 's_1', path: '/keys' }, new AbortController().signal);
  const { id } = emit.mock.calls[0]![1] as { id: string };

  await vi.advanceTimersByTimeAsync(60_000);
  expect(await answer).toBe(false);
  expect(emit).toHaveBeenLastCalledWith('local_exec.confirm', { id, expired: true });
  expect(questions.answer(id, true)).toBe(false);
});
