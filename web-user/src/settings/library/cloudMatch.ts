import type { InventoryRecord, InventoryRecordItem, Plugin } from '@qd/contracts/plugin.ts';
import { isLocalPath, isLocalUrl } from './mcp/localTargets.ts';

// How items on a device and plugins of the workspace's library find each other.

type ItemIdentity = Pick<InventoryRecordItem, 'family' | 'kind' | 'scope' | 'name'>;

/** Two reports of one item on a device have the same key. */
export function inventoryKey({ family, kind, scope, name }: ItemIdentity): string {
  return [family, kind, scope, name].join('\0');
}

/** What an item is called in the library: a plugin's marketplace, after its last "@", stays behind. */
export function libraryName({ kind, name }: Pick<ItemIdentity, 'kind' | 'name'>): string {
  return (kind === 'plugin' && /^(.+)@[^@]*$/s.exec(name)?.[1]) || name;
}

/** The plugin that was made from the item, else one that is called like it. */
export function findCloudMatch(
  plugins: readonly Plugin[],
  item: Pick<ItemIdentity, 'kind' | 'name'>,
  promotedId?: string,
): Plugin | undefined {
  const made = promotedId && plugins.find(({ plugin_id }) => plugin_id === promotedId);
  const name = libraryName(item);
  return made || plugins.find((plugin) => plugin.kind === item.kind && plugin.name === name);
}

export interface CloudState {
  shared: boolean;
  /** The library has this version, and not the device's. */
  otherVersion?: string;
}

export function cloudStateOf(
  plugins: readonly Plugin[],
  { item, promoted_plugin_id: promotedId }: InventoryRecord,
): CloudState {
  const version = findCloudMatch(plugins, item, promotedId)?.version;
  return version && item.version && version !== item.version
    ? { shared: false, otherVersion: version }
    : { shared: promotedId !== undefined };
}

/** The item is a server that only its own device can reach. */
export function hasLocalPath({ item: { kind, mcp_summary: summary } }: InventoryRecord): boolean {
  if (kind !== 'mcp' || !summary) return false;
  return summary.transport === 'http'
    ? isLocalUrl(summary.url ?? '')
    : isLocalPath(summary.command ?? '');
}
