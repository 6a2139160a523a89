import { writeFile } from 'node:fs/promises';
import path from 'node:path';
import { expect, it, vi } from 'vitest';
import { makeHome } from '../testing/startProgram.ts';
import { pathOfLoginShell } from './environment.ts';

it.each([
  { startUp: 'echo "Update? [Y/n]"; read -r answer; PATH=/opt/tools', path: '/opt/tools' },
  { startUp: 'while true; do sleep 0.1; done', path: undefined, timeoutMs: 500 },
])('waits for no shell that starts with: $startUp', async (shell) => {
  const { home } = await makeHome();
  await writeFile(path.join(home, '.bash_profile'), shell.startUp);
  vi.stubEnv('HOME', home);
  expect(await pathOfLoginShell('/bin/bash', shell.timeoutMs)).toBe(shell.path);
});
