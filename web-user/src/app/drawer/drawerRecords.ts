/*
 * Turns drawers and layouts into versioned JSON and back. A text that doesn't parse to a record
 * decodes to undefined. A drawer then goes through the reader for its version, while a layout of
 * another version is refused. Both tab readers collect into a Map by id, which keeps the stored
 * order and the first of any duplicates.
 */
import { isRecord, parseJson } from '@qd/core/json.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import type { DrawerLayout, DrawerState, DrawerTab } from '@qd/core/stores/drawer.ts';
import { DRAWER_TAB_TYPES, drawerTab, type DrawerTabType } from './drawerTabs.ts';
import { atLeastMinWidth } from './drawerWidths.ts';

// Drawers and their layout as JSON texts. What is read may be of another version, or of anybody's
// making: every entry that isn't understood is left out.

const DRAWER_VERSION = 2;
const LAYOUT_VERSION = 1;

/** In the first version, a tab was one text: a prefix, a colon and the key of the tab. */
const TYPE_BY_OLD_PREFIX: Readonly<Record<string, DrawerTabType>> = {
  changes: 'changes',
  files: 'files',
  file: 'files',
  computer: 'computer',
  preview: 'preview',
  side: 'sideChat',
  agent: 'subagent',
};

export interface DecodedDrawer {
  drawer: DrawerState;
  /** Once each drawer had a width of its own. */
  width?: number;
}

export function encodeDrawer({ open, tabs, activeTabId }: DrawerState): string {
  return JSON.stringify({
    v: DRAWER_VERSION,
    open,
    tabs: tabs.map(({ id, type, params }) => ({ id, type, params })),
    activeTabId,
  });
}

/**
 * Any version but the current one, even a missing one, is read as the first. So `{}` gives a
 * closed drawer without tabs, not undefined.
 */
export function decodeDrawer(text: string | null): DecodedDrawer | undefined {
  const record = parseJson(text ?? '');
  if (!isRecord(record)) return undefined;

  const entries = Array.isArray(record.tabs) ? record.tabs.filter(isRecord) : [];
  const { tabs, activeTabId } =
    record.v === DRAWER_VERSION
      ? readTabs(entries, record.activeTabId)
      : readOldTabs(entries, record.activeKey);
  const open = Boolean(record.open);
  // The active tab falls back to the first one, and is undefined when there are no tabs. An open,
  // maximized drawer prefers `restoreWidth`: with a width of 500 and a `restoreWidth` of 700.4,
  // the result is 700. If `restoreWidth` is no usable number, `width` counts.
  return {
    drawer: { open, tabs, activeTabId: activeTabId ?? tabs[0]?.id },
    width:
      (open && record.maximized ? readWidth(record.restoreWidth) : undefined) ??
      readWidth(record.width),
  };
}

/**
 * `restoreWidth` is written only for a maximized drawer, and JSON leaves out a width that is
 * undefined.
 */
export function encodeLayout({ width, maximized, restoreWidth }: DrawerLayout): string {
  return JSON.stringify({
    v: LAYOUT_VERSION,
    width,
    ...(maximized && { maximized, restoreWidth }),
  });
}

export function decodeLayout(text: string | null): DrawerLayout | undefined {
  const record = parseJson(text ?? '');
  if (!isRecord(record) || record.v !== LAYOUT_VERSION) return undefined;
  const width = readWidth(record.width);
  return record.maximized === true
    ? { width, maximized: true, restoreWidth: readWidth(record.restoreWidth) }
    : { width };
}

type ReadTabs = Pick<DrawerState, 'tabs' | 'activeTabId'>;

function readTabs(entries: readonly Record<string, unknown>[], activeTabId: unknown): ReadTabs {
  const tabs = new Map<string, DrawerTab>();
  for (const { id, type, params } of entries) {
    if (typeof id !== 'string' || !isTabType(type) || tabs.has(id)) continue;
    tabs.set(id, { id, type, params: isRecord(params) ? params : {} });
  }
  // An active id whose tab was left out above counts as none, and `decodeDrawer` then picks the
  // first tab.
  const active = typeof activeTabId === 'string' ? tabs.get(activeTabId) : undefined;
  return { tabs: [...tabs.values()], activeTabId: active?.id };
}

function readOldTabs(entries: readonly Record<string, unknown>[], activeKey: unknown): ReadTabs {
  const tabs = new Map<string, DrawerTab>();
  let activeTabId: string | undefined;
  for (const { key } of entries) {
    const tab = typeof key === 'string' ? readOldTab(key) : undefined;
    if (!tab) continue;
    if (!tabs.has(tab.id)) tabs.set(tab.id, tab);
    // Compared for repeated tabs too: `file:a` and `file:b` both become the one `files` tab, and
    // an active `file:b` must still select it.
    if (key === activeKey) activeTabId = tab.id;
  }
  return { tabs: [...tabs.values()], activeTabId };
}

function readOldTab(key: string): DrawerTab | undefined {
  // Only the first colon splits, so `agent:a:b` gives the key `a:b`. A text without a colon is no
  // tab.
  const colon = key.indexOf(':');
  const type = colon === -1 ? undefined : lookUp(TYPE_BY_OLD_PREFIX, key.slice(0, colon));
  // Types with one tab take no notice of the key.
  return type && drawerTab(type, key.slice(colon + 1));
}

function isTabType(type: unknown): type is DrawerTabType {
  return DRAWER_TAB_TYPES.some((known) => known === type);
}

function readWidth(width: unknown): number | undefined {
  // Being a number isn't enough: 1e999 in JSON parses to Infinity, which would pass through the
  // rounding unchanged.
  return typeof width === 'number' && Number.isFinite(width) ? atLeastMinWidth(width) : undefined;
}
