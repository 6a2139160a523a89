/*
 * Puts a shell script called explorer first in the PATH and compares the argument it receives with
 * the quoted form that showFile must build. The script needs /bin/sh, so the test is skipped on
 * Windows.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, it, onTestFinished, vi } from 'vitest';
import { startWindows } from './windows.ts';

it.skipIf(process.platform === 'win32')('quotes the path that the Explorer selects', async () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'qd-windows-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const heard = path.join(folder, 'heard');
  const explorer = path.join(folder, 'explorer');
  // Code 1 is part of the check: showFile has to resolve despite it.
  writeFileSync(explorer, `#!/bin/sh\nprintf %s "$1" > ${heard}\nexit 1\n`, { mode: 0o755 });
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`);
  const { showFile } = startWindows({
    appId: 'example.test',
    name: () => 'Test',
    // Any file will do.
    icon: explorer,
    command: ['C:\\test.exe'],
    windowClass: 'test',
    evaluate: async () => null,
  });
  await showFile('C:\\My files\\plans, old.md');
  expect(readFileSync(heard, 'utf8')).toBe('/select,"C:\\My files\\plans, old.md"');
});
