import { createLocalServices } from '@qd/desktop/main/createLocalServices.ts';
import type { LocalDeps, LocalServices } from '@qd/desktop/main/localServices.ts';
import { createUpdateService } from '@qd/desktop/main/updates/index.ts';
import {
  createPackageUpdater,
  type PackageUpdaterOptions,
} from '@qd/desktop/main/updates/packageUpdater.ts';

/** What an app needs to replace itself, which one without a package can't. */
export type OwnUpdates = Pick<PackageUpdaterOptions, 'installed' | 'feed' | 'publicKey'>;

export function createUpdatingServices(deps: LocalDeps, own: OwnUpdates): LocalServices {
  const { app, partition } = deps.shell;
  const { fetch } = partition('updates');
  const updater = createPackageUpdater({ ...own, fetch, app, log: deps.log });
  return { ...createLocalServices(deps), updates: createUpdateService(deps, updater) };
}
