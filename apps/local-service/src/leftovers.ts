import { globSync, rmSync } from 'node:fs';
import path from 'node:path';
import { endLeftCalls } from './machines/execRecords.ts';
import { endLeftImports } from './operations/imports.ts';
import { endLeftUploads } from './operations/projectUploads.ts';
import type { ServiceState } from './state.ts';

/** The folder of a new project, and what is unpacked beside one before it moves in. */
const MADE_HERE = /^p_[\da-f-]{36}$|\.upl_[\da-f-]{36}$/;

/**
 * Settles what a service has left that was killed in the middle: tool calls that nobody will answer,
 * transfers that nobody goes on with, and folders of projects that aren't there yet or any more.
 */
export function settleLeftovers(state: ServiceState, projectsFolder: string): void {
  endLeftCalls(state);
  endLeftImports(state);
  endLeftUploads(state);
  const known = new Set(
    [...state.projects.values()].map(({ localDir }) => path.basename(localDir)),
  );
  for (const name of globSync('*', { cwd: projectsFolder })) {
    if (known.has(name) || !MADE_HERE.test(name)) continue;
    rmSync(path.join(projectsFolder, name), { recursive: true, force: true });
  }
}
