/*
 * Writes and removes the file by which a Linux desktop knows the app and the links it opens. Both
 * ways find it through `entryFile`, so the app id and data folder must be the same for each.
 * Writing ends by making the app the default for its schemes, and removing clears those defaults
 * again.
 */
import { execFile } from 'node:child_process';
import { mkdirSync, writeFileSync } from 'node:fs';
import { readFile, rm, writeFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import path from 'node:path';
import { promisify } from 'node:util';
import type { PlatformOptions } from './platform.ts';

const run = promisify(execFile);

// A Linux desktop knows a program by its entry, which also names the schemes of its links.

export async function writeDesktopEntry(
  schemes: string[],
  options: PlatformOptions,
): Promise<void> {
  const types = schemes.map((scheme) => `x-scheme-handler/${scheme}`);
  const file = entryFile(options.appId);
  mkdirSync(path.dirname(file), { recursive: true });
  writeFileSync(
    file,
    [
      '[Desktop Entry]',
      'Type=Application',
      `Name=${options.name()}`,
      `Icon=${options.icon}`,
      `Exec=${options.command.map(quote).join(' ')} %u`,
      `StartupWMClass=${options.windowClass}`,
      `MimeType=${types.join(';')};`,
      '',
    ].join('\n'),
  );
  // After the file is written, as the tool is given just its name. One run at a time, since each
  // rewrites the same list.
  for (const type of types) await run('xdg-mime', ['default', path.basename(file), type]);
}

export async function removeDesktopEntry(appId: string): Promise<void> {
  const file = entryFile(appId);
  await rm(file, { force: true });
  // Where the desktop has noted who opens what.
  const config = process.env.XDG_CONFIG_HOME ?? path.join(homedir(), '.config');
  const defaults = path.join(config, 'mimeapps.list');
  const text = await readFile(defaults, 'utf8').catch(() => '');
  // `x-scheme-handler/app=example.test.desktop` splits into the type and the first entry named for
  // it.
  const isOwn = (line: string) => line.split(/[=;]/)[1] === path.basename(file);
  const others = text.split('\n').filter((line) => !isOwn(line));
  if (!others.some((line) => line.includes('='))) await rm(defaults, { force: true });
  else await writeFile(defaults, others.join('\n'));
}

function entryFile(appId: string): string {
  const data = process.env.XDG_DATA_HOME ?? path.join(homedir(), '.local/share');
  return path.join(data, 'applications', `${appId}.desktop`);
}

/** As desktop entries want arguments: quoted, with their special signs escaped. */
function quote(argument: string): string {
  // `a$b` becomes `a\$b` here and `"a\\$b"` below: readers undo the file's string escapes before
  // the quoting. A single `%` would begin a field code, like the `%u` after the command.
  const escaped = argument.replaceAll(/["`$\\]/g, '\\$&').replaceAll('%', '%%');
  return `"${escaped.replaceAll('\\', '\\\\')}"`;
}
