import type { Machine } from '@qd/contracts/machine.ts';
import type { InventoryRecord, Plugin } from '@qd/contracts/plugin.ts';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { useAsyncData } from '#app/useAsyncData.ts';
import { isRevokedMachine, machineDisplayName } from '#computer/machines/index.ts';
import type { Translate } from '#kit/text/useT.ts';
import { libraryTexts as texts } from './libraryTexts.ts';
import { listInventory } from './listInventory.ts';

/** The workspace's library. */
export function useCloudPlugins() {
  const { call } = useSettingsEnv();
  const plugins = useAsyncData(async () => {
    const { items = [] } = await call('plugin.ListPlugins', {});
    return items;
  }, [call]);
  /** For a change that the user has just made here. */
  const update = (change: (plugins: Plugin[]) => Plugin[]) =>
    plugins.setData((now) => now && change(now));
  return { ...plugins, update };
}

export interface LibraryMachine extends Machine {
  isHere: boolean;
}

/** The workspace's machines, and which of them this computer is. */
export function useLibraryMachines() {
  const { call, me, deviceInventory } = useSettingsEnv();
  const { workspace_id } = me.workspace;
  return useAsyncData(async (): Promise<LibraryMachine[]> => {
    const [{ machines = [] }, here] = await Promise.all([
      call('machine.ListMachines', { workspace_id }),
      // Without an answer no machine is this computer, and all can be looked at.
      deviceInventory?.thisDeviceId().catch(() => null),
    ]);
    return machines
      .filter((machine) => !isRevokedMachine(machine))
      .map((machine) => ({ ...machine, isHere: Boolean(here) && machine.device_id === here }));
  }, [call, workspace_id, deviceInventory]);
}

export function machineLabel(machine: LibraryMachine, t: Translate): string {
  const name = t(machineDisplayName(machine));
  return machine.isHere ? t(texts.thisDevice, { name }) : name;
}

/** What one machine has reported. Never that of the machine that was looked at before. */
export function useMachineInventory(machineId: string | undefined) {
  const { call, me } = useSettingsEnv();
  const { workspace_id } = me.workspace;
  const inventory = useAsyncData(async () => {
    if (!machineId) return undefined;
    return listInventory(call, workspace_id, machineId);
  }, [call, workspace_id, machineId]);
  const update = (change: (records: InventoryRecord[]) => InventoryRecord[]) =>
    inventory.setData((now) => now && { ...now, records: change(now.records) });
  return { ...inventory, update };
}
