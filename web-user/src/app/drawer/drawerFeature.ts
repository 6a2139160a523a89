/*
 * Registers the drawer with the app: stored drawers are restored first, then the commands are
 * added, and one returned function undoes both in reverse order.
 */
import { registerDrawerCommands } from '@qd/core/commands/drawer.ts';
import type { AppServices } from '../appServices.ts';
import type { Feature } from '../feature.ts';
import { pageSessionStorage } from '../platform/storage/localStorage.ts';
import { restoreDrawers } from './restoreDrawers.ts';

/** Keeps the right drawers of all sessions, and opens their tabs for other features. */
export const drawerFeature: Feature = { name: 'drawer', register: registerDrawer };

function registerDrawer({ bus, registries, stores, platform }: AppServices): () => void {
  const stopKeeping = restoreDrawers(stores.drawer, pageSessionStorage());
  try {
    const removeCommands = registerDrawerCommands({
      bus,
      registries,
      stores,
      // A function, so that the capabilities are read when asked for, not fixed at registration.
      caps: () => platform.caps,
    });
    return () => {
      removeCommands();
      stopKeeping();
    };
  } catch (error) {
    // The caller gets no cleanup function when this throws, so the first step has to be undone
    // here.
    stopKeeping();
    throw error;
  }
}
