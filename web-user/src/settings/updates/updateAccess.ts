import type { UpdatesPort } from '@qd/core/platform/ports.ts';
import type { Platform } from '@qd/core/platform/platform.ts';
import { useSyncExternalStore } from 'react';
import type { AppServices } from '#app/appServices.ts';
import { useOptionalAppServices } from '#app/AppServicesProvider.tsx';
import { createUpdateController, IDLE_UPDATE_SNAPSHOT } from './createUpdateController.ts';
import type { UpdateController, UpdateSnapshot } from './updateController.ts';

/** One for each port, so that every place in the interface shows and does the same. */
const controllers = new WeakMap<UpdatesPort, UpdateController>();

/** Undefined where the app can't update itself. */
export function getUpdateController(platform: Platform): UpdateController | undefined {
  const { updates, caps } = platform;
  if (!updates || !caps.canSelfUpdate) return undefined;
  let controller = controllers.get(updates);
  if (!controller) {
    controller = createUpdateController(updates, platform);
    controllers.set(updates, controller);
  }
  return controller;
}

/** Begins to follow the updates at once. Returns the end of it. */
export function disposeUpdateController({ platform }: Pick<AppServices, 'platform'>): () => void {
  const controller = getUpdateController(platform);
  return () => {
    controller?.dispose();
    if (platform.updates) controllers.delete(platform.updates);
  };
}

/** The updates as they stand. Undefined where the app can't update itself. */
export function useUpdateController(): { ctl: UpdateController; snap: UpdateSnapshot } | undefined {
  const platform = useOptionalAppServices()?.platform;
  const ctl = platform && getUpdateController(platform);
  const snap = useSyncExternalStore(ctl?.subscribe ?? neverChanges, ctl?.get ?? idle);
  return ctl && { ctl, snap };
}

const neverChanges = () => () => {};
const idle = () => IDLE_UPDATE_SNAPSHOT;
