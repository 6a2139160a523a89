import { createRegistries } from '@qd/core/registry/index.ts';
import { expect, it, vi } from 'vitest';
import { registerFindCommand } from './registerFindCommand.ts';

it('opens the find bar of the last transcript on screen', () => {
  const registries = createRegistries();
  const run = () => registries.commands.get('timeline.find')?.run();
  const [left, right] = [vi.fn(), vi.fn()];
  const releaseLeft = registerFindCommand(registries, left);
  const releaseRight = registerFindCommand(registries, right);

  run();
  expect([left, right].map((open) => open.mock.calls.length)).toEqual([0, 1]);
  releaseRight();
  releaseRight();
  run();
  expect([left, right].map((open) => open.mock.calls.length)).toEqual([1, 1]);

  releaseLeft();
  expect([registries.commands.list(), registries.shortcuts.list()]).toEqual([[], []]);
  registerFindCommand(registries, left);
  expect(registries.shortcuts.get('timeline.find')).toMatchObject({ keys: 'mod+f' });
});
