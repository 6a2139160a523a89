import type { InventoryRecord, Plugin, PluginKind } from '@qd/contracts/plugin.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import type { TextPair } from '@qd/core/text.ts';
import type { Translate } from '#kit/text/useT.ts';
import type { IconName } from '#kit/ui/index.ts';
import { cloudStateOf, hasLocalPath, libraryName } from './cloudMatch.ts';
import { libraryTexts as texts } from './libraryTexts.ts';
import { serverPlace } from './serverPlace.ts';

/** One item of the list, as both the library and a device show it. */
export interface LibraryRow {
  id: string;
  kind: PluginKind;
  name: string;
  version?: string;
  icon: IconName;
  desc: string;
  shared: boolean;
  meta: string[];
  enabled: boolean;
  /** In the library. */
  cloud?: { plugin: Plugin; source: string };
  /** On a device. */
  device?: { record: InventoryRecord; localPath: boolean };
}

export const kindTexts: Readonly<Record<PluginKind, TextPair>> = {
  plugin: texts.plugin,
  skill: texts.skill,
  mcp: texts.mcp,
};

/** The connectors bring these plugins, and their pane shows them. */
const OFFICIAL_CONNECTOR_PLUGINS: ReadonlySet<string> = new Set([
  'github',
  'gmail',
  'google-calendar',
  'outlook',
  'outlook-calendar',
  'onedrive',
  'google-drive',
  'notion',
  'slack',
  'atlassian',
  'figma',
  'linear',
  'gitlab',
  'sentry',
  'vercel',
  'cloudflare',
  'netlify',
  'railway',
  'supabase',
  'firebase',
  'stripe',
]);

function isOfficialConnectorPlugin({ kind, plugin_id, name }: Plugin): boolean {
  const names = [plugin_id.split('@', 1)[0] ?? '', name];
  return (
    kind === 'plugin' && names.some((known) => OFFICIAL_CONNECTOR_PLUGINS.has(known.toLowerCase()))
  );
}

/** `machineNames` are the workspace's machines by id. */
export function cloudRows(
  plugins: readonly Plugin[],
  machineNames: Readonly<Record<string, string>>,
  t: Translate,
): LibraryRow[] {
  return plugins
    .filter((plugin) => !isOfficialConnectorPlugin(plugin))
    .map((plugin) => {
      const { plugin_id, kind, name, version, enabled, mcp, promoted_from: from } = plugin;
      const source =
        plugin.source === 'promoted' && from
          ? (lookUp(machineNames, from.machine_id) ?? from.machine_id)
          : t(texts.installedInCloud);
      return {
        id: plugin_id,
        kind,
        name,
        version,
        enabled,
        shared: true,
        icon: iconOf(kind, mcp?.transport),
        desc: mcp ? serverPlace(mcp) : '',
        meta: filled(versionText(version), source, plugin.has_hooks && t(texts.includesHooks)),
        cloud: { plugin, source },
      };
    });
}

export function deviceRows(
  records: readonly InventoryRecord[],
  plugins: readonly Plugin[],
  t: Translate,
): LibraryRow[] {
  return records.map((record) => {
    const { item, item_id, enabled } = record;
    const { kind, version, description = '', mcp_summary: server } = item;
    const { shared, otherVersion } = cloudStateOf(plugins, record);
    return {
      id: item_id,
      kind,
      name: libraryName(item),
      version,
      enabled,
      shared,
      icon: iconOf(kind, server?.transport),
      desc:
        kind === 'mcp' && server
          ? filled(server.transport, server.command || server.url).join(' · ')
          : description,
      meta: filled(
        versionText(version),
        t(kindTexts[kind]),
        otherVersion && t(texts.cloudVersion, { v: otherVersion }),
        item.has_hooks && t(texts.includesHooks),
      ),
      device: { record, localPath: hasLocalPath(record) },
    };
  });
}

function iconOf(kind: PluginKind, transport: string | undefined): IconName {
  if (kind === 'plugin') return 'plugin2';
  if (kind === 'skill') return 'magic';
  return transport === 'http' ? 'globe' : 'term';
}

export function versionText(version: string | undefined): string | undefined {
  return version && `v${version}`;
}

export function filled(...parts: readonly (string | false | undefined)[]): string[] {
  return parts.filter((part): part is string => Boolean(part));
}

export type LibraryTab = 'all' | PluginKind;

export function rowsOfTab(rows: readonly LibraryRow[], tab: LibraryTab): readonly LibraryRow[] {
  return tab === 'all' ? rows : rows.filter(({ kind }) => kind === tab);
}

export function searchRows(rows: readonly LibraryRow[], query: string): readonly LibraryRow[] {
  const wanted = query.trim().toLowerCase();
  return rows.filter(({ name, desc }) => `${name} ${desc}`.toLowerCase().includes(wanted));
}
