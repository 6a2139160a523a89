import { expect, it, vi } from 'vitest';
import { startCommand } from './command.ts';

it('signals nobody after its end: the number may be another’s by then', async () => {
  const command = { command: 'exit 3', cwd: '/', env: process.env, hidden: [], onOutput() {} };
  const { ended, stop } = startCommand(command);
  expect(await ended).toBe(3);
  const kill = vi.spyOn(process, 'kill');
  stop();
  expect(kill).not.toHaveBeenCalled();
});
