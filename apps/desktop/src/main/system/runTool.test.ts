/*
 * Starts a second Node process that runs a shell tool on an endless input, kills that process and
 * waits for the tool to finish by itself. Two marker files in a temporary folder, `begun` and
 * `ended`, show how far the shell has come.
 */
import { spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, it, onTestFinished, vi } from 'vitest';

// Other systems have neither the shell nor the endless file.
it.runIf(process.platform !== 'win32')(
  'ends a tool that reads a file when the app is killed',
  async () => {
    const folder = await mkdtemp(path.join(tmpdir(), 'qd-tool-'));
    onTestFinished(() => rm(folder, { recursive: true }));
    const module = path.join(import.meta.dirname, 'runTool.ts');
    const program = `
      import { runTool } from ${JSON.stringify(module)};
      const limits = { timeoutMs: 60_000, maxOutputBytes: 10, input: '/dev/zero' };
      await runTool('sh', ['-c', 'touch begun; cat > /dev/null; touch ended'], limits);
    `;
    const app = spawn(process.execPath, ['--input-type=module', '--eval', program], {
      cwd: folder,
      stdio: 'inherit',
    });
    const isThere = (name: string) => existsSync(path.join(folder, name));
    await vi.waitUntil(() => isThere('begun'));
    expect(isThere('ended')).toBe(false);
    // SIGKILL gives the app no chance to clean up. Its end of the pipe closes with it, so `cat`
    // meets the end of its input.
    app.kill('SIGKILL');
    await vi.waitUntil(() => isThere('ended'));
  },
);
