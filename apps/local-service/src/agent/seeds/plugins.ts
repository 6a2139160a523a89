/*
 * Describes the sample plugins of an account and, per machine, the items installed there. The two
 * meet in promoted_plugin_id, which has to name a plugin_id from SAMPLE_PLUGINS, while the keys of
 * SAMPLE_INVENTORIES are machine ids as SAMPLE_MACHINES has them. An item without such a link
 * exists only on its machine. Versions are kept on both sides and can differ: release-notes is
 * shared at 2.1.0 and sits on the laptop at 2.2.0.
 */
import type { InventoryRecord, InventoryRecordItem, Plugin } from '@qd/contracts/plugin.ts';
import type { Inventory } from '../../operations/plugins.ts';

/**
 * Spread into the plugins that came from the laptop. The spread is shallow, so they share one
 * promoted_from object, and a change to it in place would show in both.
 */
const fromLaptop = { source: 'promoted', promoted_from: { machine_id: 'm_laptop' } };
const isOn = { enabled: true };

/** Of every kind, some shared from a computer, some made for certain agents. */
export const SAMPLE_PLUGINS: readonly Plugin[] = [
  {
    ...{ plugin_id: 'pl_release', kind: 'plugin', name: 'release-notes', version: '2.1.0' },
    ...{ has_hooks: true, compat: [{ harness: 'claude_code' }] },
    ...isOn,
    ...fromLaptop,
  },
  { plugin_id: 'pl_price', kind: 'plugin', name: 'price-check', version: '0.4.2', enabled: false },
  // A connector shows it already.
  { plugin_id: 'github@official', kind: 'plugin', name: 'github', builtin: true, ...isOn },
  {
    ...{ plugin_id: 'pl_brewing', kind: 'skill', name: 'brewing-guides', version: '1.0.0' },
    ...isOn,
    ...fromLaptop,
  },
  { plugin_id: 'pl_tone', kind: 'skill', name: 'tone-of-voice', ...isOn },
  { plugin_id: 'pl_pdf', kind: 'skill', name: 'pdf', version: '3.0.1', builtin: true, ...isOn },
  {
    ...{ plugin_id: 'pl_rates', kind: 'mcp', name: 'shipping-rates', ...isOn },
    mcp: {
      transport: 'http',
      url: 'https://mcp.example.com/rates',
      headers: { Authorization: 'Bearer ${NPM_TOKEN}' },
    },
  },
  {
    ...{ plugin_id: 'pl_stock', kind: 'mcp', name: 'stock-sheet', enabled: false },
    mcp: { transport: 'stdio', command: 'npx', args: ['-y', '@example/stock-mcp'] },
  },
];

/** By machine. On the laptop one plugin is newer than the shared one, and two items stay there. */
export const SAMPLE_INVENTORIES: Readonly<Record<string, Inventory>> = {
  m_laptop: {
    sync_enabled: true,
    items: [
      record('laptop_release', 'pl_release', {
        ...{ family: 'claude_code', kind: 'plugin', scope: 'user', has_hooks: true },
        ...{ name: 'release-notes@lakeside', version: '2.2.0' },
      }),
      record('laptop_brewing', 'pl_brewing', {
        ...{ family: 'claude_code', kind: 'skill', scope: 'user', name: 'brewing-guides' },
        ...{ version: '1.0.0', description: 'How long each tea takes, and how hot' },
      }),
      record('laptop_feed', undefined, {
        ...{ family: 'codex', kind: 'mcp', scope: 'user', name: 'price-feed' },
        has_plaintext_secret: true,
        mcp_summary: { transport: 'http', url: 'https://prices.example.com/mcp' },
      }),
      record('laptop_notes', undefined, {
        ...{ family: 'codex', kind: 'mcp', scope: 'user', name: 'notes' },
        mcp_summary: { transport: 'stdio', command: '/Users/lin/bin/notes-mcp' },
      }),
    ],
  },
  m_mac_home: {
    sync_enabled: true,
    items: [
      record('home_photos', undefined, {
        ...{ family: 'claude_code', kind: 'skill', scope: 'user', name: 'product-photos' },
        description: 'Cuts out tea tins and puts them on white',
      }),
    ],
  },
  m_cloud: {
    sync_enabled: true,
    items: [
      record('cloud_pdf', 'pl_pdf', {
        ...{ family: 'claude_code', kind: 'skill', scope: 'user', name: 'pdf', version: '3.0.1' },
      }),
    ],
  },
};

/**
 * Has to stay a function declaration: SAMPLE_INVENTORIES calls it while the module loads, before
 * this line is reached, and a const arrow function would not be initialised yet.
 */
function record(
  item_id: string,
  promoted_plugin_id: string | undefined,
  item: InventoryRecordItem,
): InventoryRecord {
  // Without a promoted id the spread adds nothing, so the key is absent rather than undefined:
  // laptop_notes gets only item_id, item and enabled.
  return { item_id, item, enabled: true, ...(promoted_plugin_id && { promoted_plugin_id }) };
}
