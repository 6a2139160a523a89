import { spawn } from 'node:child_process';
import { once } from 'node:events';
import path from 'node:path';
import type { System } from '@qd/shell/system.ts';

/** Windows, or an interpreter's installer there, has these run when they are opened. */
const WINDOWS_SCRIPTS = [
  '.js',
  '.mjs',
  '.cjs',
  '.rb',
  '.php',
  '.lua',
  '.ex',
  '.exs',
  '.erl',
  '.hs',
];

/** Opens a text file in its default program, unless that would run it instead of showing it. */
export async function openInEditor(
  file: string,
  system: Pick<System, 'openFile'>,
  platform: NodeJS.Platform,
): Promise<void> {
  const isRunByDefault =
    platform === 'win32' && WINDOWS_SCRIPTS.includes(path.extname(file).toLowerCase());
  if (!isRunByDefault) return system.openFile(file);

  const notepad = path.join(process.env.SystemRoot ?? 'C:\\Windows', 'notepad.exe');
  const editor = spawn(notepad, [file], { detached: true, stdio: 'ignore' });
  await once(editor, 'spawn');
  editor.unref();
}
