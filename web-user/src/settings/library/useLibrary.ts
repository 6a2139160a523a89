/*
 * Joins the library's data for one location into rows to show, and saves the switches on them. The
 * location selects the source: the workspace's plugins, or what one machine has reported. `toggle`
 * writes to the service or to this computer and then patches the loaded data in place, so the rows
 * follow without a reload. `retry` reloads what the shown location depends on.
 */
import type { InventoryRecord } from '@qd/contracts/plugin.ts';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { machineDisplayName } from '#computer/machines/index.ts';
import { useT } from '#kit/text/useT.ts';
import { useToast } from '#kit/ui/index.ts';
import { isCancelledError, libraryErrorText } from './helperFailure.ts';
import { cloudRows, deviceRows, type LibraryRow } from './libraryRows.ts';
import { libraryTexts as texts } from './libraryTexts.ts';
import { useCloudPlugins, useLibraryMachines, useMachineInventory } from './useLibraryData.ts';

export type Library = ReturnType<typeof useLibrary>;

/** What agents can load at one place, `cloud` or a machine's id, and the switches of that. */
export function useLibrary(location: string, onSaved: (notice: string) => void) {
  const t = useT();
  const toast = useToast();
  const { call, deviceInventory } = useSettingsEnv();

  const plugins = useCloudPlugins();
  const machines = useLibraryMachines();
  const machine = machines.data?.find(({ machine_id }) => machine_id === location);
  // Without a machine the id is undefined, and then no inventory is asked for.
  const inventory = useMachineInventory(machine?.machine_id);
  // Until the machines are known, one that was asked for isn't taken for the cloud.
  const isFinding = location !== 'cloud' && !machines.data && machines.loading;
  // Also true for an id that isn't among the loaded machines, or when the machines failed to load:
  // the view falls back to the cloud.
  const isCloud = !machine && !isFinding;
  const isOnline = machine?.status === 'online';
  /** The app can change what is installed there. */
  const isWithinReach = Boolean(machine?.isHere && isOnline && deviceInventory);

  const machineNames = Object.fromEntries(
    (machines.data ?? []).map((one) => [one.machine_id, t(machineDisplayName(one))]),
  );
  // A device's rows don't wait for the cloud's plugins; until those arrive they are built against
  // an empty list.
  const rows = isCloud
    ? plugins.data && cloudRows(plugins.data, machineNames, t)
    : inventory.data && deviceRows(inventory.data.records, plugins.data ?? [], t);
  // The cloud view reports the machines' error as well, since that failure may be why it is shown.
  const loadError = isCloud ? (plugins.error ?? machines.error) : inventory.error;

  function retry(): void {
    if (!isCloud) void inventory.reload();
    if (isCloud && plugins.error !== undefined) void plugins.reload();
    if (isCloud && machines.error !== undefined) void machines.reload();
  }

  async function toggle({ cloud, device: own }: LibraryRow, enabled: boolean): Promise<void> {
    try {
      // A row with both sides switches the cloud's plugin, not the device's item.
      if (cloud) {
        const { plugin_id } = cloud.plugin;
        const saved = await call('plugin.SetPluginEnabled', { plugin_id, enabled });
        plugins.update((all) => all.map((one) => (one.plugin_id === plugin_id ? saved : one)));
        onSaved(t(texts.savedCloud));
      } else if (own && deviceInventory) {
        const { item_id } = own.record;
        const saved = await deviceInventory.setItemEnabled(item_id, enabled);
        // When the host returns no record, the old one is kept with just the switch changed.
        const change = (record: InventoryRecord) => saved ?? { ...record, enabled };
        inventory.update((all) => all.map((one) => (one.item_id === item_id ? change(one) : one)));
        onSaved(t(texts.savedDevice));
      }
    } catch (error) {
      if (isCancelledError(error)) return;
      toast(t(texts.wentWrong, { why: libraryErrorText(error) }), { error: true });
    }
  }

  return {
    plugins,
    machines,
    machine,
    inventory,
    isCloud,
    isOnline,
    isWithinReach,
    rows,
    loadError,
    retry,
    toggle,
  };
}
