/*
 * Searches the folders of a path for each agent's command and reports what it finds. A match only
 * changes the status from `none` to `unsupported`; nothing is ever reported as hostable or as the
 * default.
 */
import { constants } from 'node:fs';
import { access } from 'node:fs/promises';
import path from 'node:path';
import type { HarnessId } from '@qd/contracts/common.ts';

const COMMANDS: Record<HarnessId, string> = {
  claude_code: 'claude',
  codex: 'codex',
  pi: 'pi',
  opencode: 'opencode',
  hermes: 'hermes',
  deepseek_dsh: 'deepseek',
};

/** Which agents' programs are installed. They are looked for, not run: agents work in the cloud. */
export async function detectHarnesses(searchPath: string) {
  const items = Object.entries(COMMANDS).map(async ([kind, command]) => ({
    kind,
    version: null,
    status: (await isInstalled(command, searchPath)) ? 'unsupported' : 'none',
    hostable: false,
    minVersion: null,
  }));
  return { items: await Promise.all(items), default: null };
}

async function isInstalled(command: string, searchPath: string): Promise<boolean> {
  // Relative and empty entries are dropped, so the working directory is not searched through them.
  const folders = searchPath.split(path.delimiter).filter((folder) => path.isAbsolute(folder));
  const files = folders.map((folder) => access(path.join(folder, command), constants.X_OK));
  // `Promise.any` also rejects for an empty list, so a path without usable folders gives false.
  return Promise.any(files).then(
    () => true,
    () => false,
  );
}
