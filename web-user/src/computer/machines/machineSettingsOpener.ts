import type { AppServices } from '#app/appServices.ts';

/** Leads to what a machine may do, or to the list of machines. Nothing where there is no such page. */
export function machineSettingsOpener(
  { bus, registries }: Pick<AppServices, 'bus' | 'registries'>,
  machineId?: string,
): (() => void) | undefined {
  if (!registries.settingsPanes.get('machines')) return undefined;
  return () => {
    bus.call('settings.open', { paneId: 'machines', anchor: machineId }).catch(() => {
      // The user is still where they were, and can try again.
    });
  };
}
