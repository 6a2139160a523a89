/*
 * Checks that a script's background process ends with the service, by running the service as a
 * child process and killing it.
 */
import { spawn } from 'node:child_process';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, it, onTestFinished, vi } from 'vitest';

it('ends a script, and what it has started, even when the service is killed', async () => {
  const folder = await mkdtemp(path.join(tmpdir(), 'script-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const argv = ['sh', '-c', 'sleep 60 & echo $! > pid; wait'];
  const program = `
    import { runScript } from '${new URL('scriptWork.ts', import.meta.url).href}';
    const turn = runScript(${JSON.stringify({ argv, folder })});
    for await (const _event of turn(new AbortController().signal));`;
  const service = spawn(process.execPath, ['--input-type=module', '-e', program]);
  // Reading throws until the file exists, and it may be empty at first; both make `waitFor` try
  // again.
  const pid = await vi.waitFor(async () => {
    const text = await readFile(path.join(folder, 'pid'), 'utf8');
    expect(text).not.toBe('');
    return Number(text);
  });
  // SIGKILL can't be caught, so no exit handler of the service gets to run.
  service.kill('SIGKILL');
  // Signal 0 ends nothing and only asks whether the process exists.
  await vi.waitFor(() => expect(() => process.kill(pid, 0)).toThrow('ESRCH'));
});
