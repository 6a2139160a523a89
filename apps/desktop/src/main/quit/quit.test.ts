import { expect, it, vi } from 'vitest';
import { createQuitTasks } from './quit.ts';

it('starts every task at once, whatever the others do', async () => {
  const { onQuit, runQuitTasks } = createQuitTasks();
  const started: string[] = [];
  onQuit(() => {
    started.push('fails');
    throw new Error('broken');
  });
  const remove = onQuit(() => started.push('removed'));
  onQuit(() => started.push('last'));
  remove();
  await runQuitTasks();
  expect(started).toEqual(['fails', 'last']);
});

it('ends after 16 seconds, though a task hangs', async () => {
  vi.useFakeTimers();
  const { onQuit, runQuitTasks } = createQuitTasks();
  onQuit(() => new Promise(() => {}));
  const end = vi.fn();
  void runQuitTasks().then(end);
  await vi.advanceTimersByTimeAsync(15_999);
  expect(end).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  expect(end).toHaveBeenCalledOnce();
});
