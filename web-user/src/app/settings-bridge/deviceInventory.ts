import type { InventoryRecord, Plugin, PluginKind } from '@qd/contracts/plugin.ts';
import { isRecord } from '@qd/core/json.ts';
import type { HelperPort } from '@qd/core/platform/localRun.ts';

/** The plugins, skills and MCP servers of this computer, as its local execution program knows them. */
export interface DeviceInventory {
  /** This computer's id at the service; null when it isn't known. */
  thisDeviceId: () => Promise<string | null>;
  /** Whether the computer reports what it has to the workspace. */
  setSync: (enabled: boolean) => Promise<void>;
  scan: () => Promise<InventoryItem[]>;
  /** Reports the items to the workspace. */
  syncSelected: (items: readonly InventoryItem[]) => Promise<{ skipped: number }>;
  /** Makes a plugin of the workspace's library from a reported item. */
  promote: (itemId: string, options?: PromoteOptions) => Promise<{ plugin?: Plugin }>;
  /** Null when the answer doesn't tell what has become of the item. */
  setItemEnabled: (itemId: string, enabled: boolean) => Promise<InventoryRecord | null>;
}

export interface PromoteOptions {
  acknowledgeHooks?: boolean;
  /** The secrets of the workspace that its variables stand for. Names only, never values. */
  secretBindings?: Readonly<Record<string, string>>;
}

export interface InventoryItem {
  /** The tool that it is installed for. */
  family: string;
  kind: PluginKind;
  scope: string;
  name: string;
  description?: string;
  /** It can run commands before or after tool calls. */
  hasHooks: boolean;
  hasPlaintextSecret: boolean;
  /** The workspace knows of it already. */
  reported: boolean;
}

const INVENTORY_KINDS: readonly PluginKind[] = ['skill', 'plugin', 'mcp'];

/** Requests fail as the program, the host or the user has refused them. */
export function createDeviceInventoryBridge(
  { request }: Pick<HelperPort, 'request'>,
  thisDeviceId: DeviceInventory['thisDeviceId'],
): DeviceInventory {
  return {
    thisDeviceId,
    async setSync(enabled) {
      await request('inventory.sync_set', { enabled });
    },
    async scan() {
      const answer = await request('inventory.scan_results', { rescan: true });
      return listIn(answer, 'items').flatMap((item) => parseInventoryItem(item) ?? []);
    },
    async syncSelected(items) {
      const add = items.map(({ family, kind, scope, name }) => ({ family, kind, scope, name }));
      const answer = await request('inventory.sync_selected', { add });
      return { skipped: listIn(answer, 'skipped').length };
    },
    async promote(itemId, { acknowledgeHooks, secretBindings = {} } = {}) {
      const answer = await request('inventory.promote', {
        item_id: itemId,
        ...(acknowledgeHooks !== undefined && { acknowledge_hooks: acknowledgeHooks }),
        ...(Object.keys(secretBindings).length > 0 && { secret_bindings: secretBindings }),
      });
      const plugin = isRecord(answer) && answer.plugin;
      return isRecord(plugin) ? { plugin: plugin as unknown as Plugin } : {};
    },
    async setItemEnabled(itemId, enabled) {
      const answer = await request('inventory.item_set_enabled', { item_id: itemId, enabled });
      const isItem =
        isRecord(answer) && typeof answer.item_id === 'string' && isRecord(answer.item);
      return isItem ? (answer as unknown as InventoryRecord) : null;
    },
  };
}

/** Null for what isn't an item of a known kind. */
function parseInventoryItem(value: unknown): InventoryItem | null {
  if (!isRecord(value)) return null;
  const { family, scope, name, description } = value;
  const kind = INVENTORY_KINDS.find((known) => known === value.kind);
  if (!kind || typeof family !== 'string' || typeof scope !== 'string') return null;
  if (typeof name !== 'string') return null;
  return {
    family,
    kind,
    scope,
    name,
    ...(typeof description === 'string' && description && { description }),
    hasHooks: value.has_hooks === true,
    hasPlaintextSecret: value.has_plaintext_secret === true,
    reported: value.reported === true,
  };
}

function listIn(answer: unknown, key: string): unknown[] {
  const list = isRecord(answer) ? answer[key] : undefined;
  return Array.isArray(list) ? list : [];
}
