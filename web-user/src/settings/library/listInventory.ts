import type { InventoryRecord } from '@qd/contracts/plugin.ts';
import type { Services } from '#app/services/services.ts';

export interface MachineInventory {
  records: InventoryRecord[];
  /** The machine goes on reporting. */
  syncOn: boolean;
}

export async function listInventory(
  call: Services['call'],
  workspace_id: string,
  machine_id: string,
): Promise<MachineInventory> {
  const params = { workspace_id, machine_id };
  const answer = await call('plugin.ListInventory', params);
  const machine = answer.machines?.find((known) => known.machine_id === machine_id);
  return { records: answer.items ?? [], syncOn: machine?.sync_enabled === true };
}
