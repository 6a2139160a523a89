import { readFileSync, renameSync, rmSync, symlinkSync } from 'node:fs';
import path from 'node:path';

/**
 * An app that can replace itself. Its versions stand side by side, so that the running one stays
 * whole while another takes its place:
 *
 *   current → versions/0.1.0
 *   previous → versions/0.0.9   until the current one has come up for the first time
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
export const PREVIOUS_LINK = 'previous';
/** Names the version that has never come up, and that the start program has gone back from. */
export const REFUSED_FILE = 'refused';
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
  link(root, CURRENT_LINK, version);
}

/** This version starts next. Should it fail before it has come up, the running one takes its place again. */
export function tryVersion({ root, version: running }: InstalledApp, version: string): void {
  link(root, PREVIOUS_LINK, running);
  link(root, CURRENT_LINK, version);
}

/** The running version has come up. */
export function keepVersion({ root }: InstalledApp): void {
  rmSync(path.join(root, PREVIOUS_LINK), { force: true });
}

/** The version that isn't to be tried again, if any. */
export function refusedVersion({ root }: InstalledApp): string | null {
  try {
    return readFileSync(path.join(root, REFUSED_FILE), 'utf8').trim();
  } catch {
    return null;
  }
}

function link(root: string, name: string, version: string): void {
  const next = path.join(root, `${name}.next`);
  rmSync(next, { force: true });
  symlinkSync(path.join(VERSIONS_FOLDER, version), next);
  renameSync(next, path.join(root, name));
}
