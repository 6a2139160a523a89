import { realpath } from 'node:fs/promises';
import type { FolderOptions } from '@qd/shell/window.ts';
import { tooBroad } from '../helper/tooBroad.ts';
import { mainCommon, tr } from '../i18n.ts';
import type { LocalDeps } from '../localServices.ts';

type FolderDeps = Pick<LocalDeps, 'dialogParent' | 'platform' | 'shell'>;

/**
 * Has the user choose a folder for a project, which is the consent: the question says what will
 * happen in it. Gives its real path, null when cancelled, and fails for a folder that no project
 * should have. `reason` tells the page of one that is too broad.
 */
export async function pickProjectFolder(
  deps: FolderDeps,
  question: Required<Omit<FolderOptions, 'cancelLabel'>>,
  reason?: string,
): Promise<string | null> {
  const window = await deps.dialogParent();
  const picked =
    (await window?.pickFolder({ ...question, cancelLabel: tr(mainCommon.cancel) })) ?? null;
  if (picked === null) return null;

  const real = await realpath(picked).catch(() => null);
  if (real === null) throw new Error(`FOLDER_UNREADABLE: ${tr(mainCommon.folderUnreadable)}`);
  await refuseTooBroad(deps, real, reason);
  return real;
}

export async function refuseTooBroad(
  { shell, platform }: FolderDeps,
  real: string,
  reason?: string,
): Promise<void> {
  const { home } = shell.app.paths;
  if (!tooBroad(real, await realpath(home).catch(() => home), platform)) return;
  const suffix = reason ? ` [reason=${reason}]` : '';
  throw new Error(`INVALID_ARGUMENT: ${tr(mainCommon.folderTooBroad)}${suffix}`);
}

/** Refuses a second task while the first one waits for the user. */
export function onePicker(): <Result>(task: () => Promise<Result>) => Promise<Result> {
  let isOpen = false;
  return async (task) => {
    if (isOpen) throw new Error(tr(mainCommon.pickerBusy));
    isOpen = true;
    try {
      return await task();
    } finally {
      isOpen = false;
    }
  };
}
