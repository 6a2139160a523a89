import { renameSync, rmSync, symlinkSync } from 'node:fs';
import path from 'node:path';

/**
 * An app that can replace itself. Its versions stand side by side, so that the running one stays
 * whole while another takes its place:
 *
 *   current → versions/0.1.0
 *   versions/0.1.0
 *   ├ app   host and pages
 *   └ bin   its own Node, and the program that starts the app
 */
export interface InstalledApp {
  /** The folder of all versions. */
  root: string;
  version: string;
}

export const VERSIONS_FOLDER = 'versions';
export const CURRENT_LINK = 'current';
/** What is being fetched. */
export const INCOMING_FOLDER = 'incoming';
export const START_PROGRAM = 'start';

/** `distDir` holds the host script. Null: it doesn't stand in such a folder. */
export function findInstalledApp(distDir: string): InstalledApp | null {
  const versionFolder = path.dirname(distDir);
  const versions = path.dirname(versionFolder);
  if (path.basename(versions) !== VERSIONS_FOLDER) return null;
  return { root: path.dirname(versions), version: path.basename(versionFolder) };
}

/** Starts whichever version is the current one by then. */
export function startProgram({ root }: InstalledApp): string {
  return path.join(root, CURRENT_LINK, 'bin', START_PROGRAM);
}

export function versionFolder({ root }: InstalledApp, version: string): string {
  return path.join(root, VERSIONS_FOLDER, version);
}

/** From now on this version starts. At every moment there is one that does. */
export function makeCurrent({ root }: InstalledApp, version: string): void {
  const next = path.join(root, `${CURRENT_LINK}.next`);
  rmSync(next, { force: true });
  symlinkSync(path.join(VERSIONS_FOLDER, version), next);
  renameSync(next, path.join(root, CURRENT_LINK));
}
