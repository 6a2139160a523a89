import { translate } from '#kit/text/language.ts';
import { previewTexts } from './previewTexts.ts';

// The browser tabs of one session. Each operation gives the very same tabs back when nothing changes:
// whoever follows them, such as the drawer, would otherwise answer its own changes forever.

export interface PreviewTab {
  /** Unique within the session, and never used again. */
  readonly id: number;
  /** The address; null for a blank tab. */
  readonly cur: string | null;
  /** Visited addresses, the oldest first. */
  readonly hist: readonly string[];
  /** Where `cur` stands in `hist`; -1 while that is empty. */
  readonly hi: number;
  /** Rises when the tab's frame is to open the address afresh. */
  readonly load: number;
  /** As the page has it. */
  readonly title?: string;
}

export interface PreviewSite {
  /** The first page of the site. */
  readonly url: string;
  readonly title?: string;
}

export interface PreviewTabs {
  /** What the session has served, the newest first, one entry for each host and port. */
  readonly list: readonly PreviewSite[];
  /** Copies from the active tab. */
  readonly cur: string | null;
  readonly hist: readonly string[];
  readonly hi: number;
  /** The address bar holds something that is no address. */
  readonly err: boolean;
  readonly tabs: readonly PreviewTab[];
  /** A tab's id; -1 when there is none. */
  readonly active: number;
  readonly nextId: number;
}

const NO_HISTORY: readonly string[] = [];

export const NO_PREVIEW_TABS: PreviewTabs = {
  list: [],
  cur: null,
  hist: NO_HISTORY,
  hi: -1,
  err: false,
  tabs: [],
  active: -1,
  nextId: 1,
};

function activePreviewTab({ tabs, active }: PreviewTabs): PreviewTab | undefined {
  return tabs.find(({ id }) => id === active);
}

/** Brings the copies from the active tab up to date. */
function syncActiveTab(tabs: PreviewTabs): PreviewTabs {
  const { cur, hist, hi } = activePreviewTab(tabs) ?? NO_PREVIEW_TABS;
  const isSame = cur === tabs.cur && hist === tabs.hist && hi === tabs.hi;
  return isSame ? tabs : { ...tabs, cur, hist, hi };
}

/** `push`: as a new entry, in place of those that lay ahead. Otherwise the entry stays as it was. */
function pushHistory(tab: PreviewTab, url: string, push: boolean): PreviewTab {
  if (!push) return { ...tab, cur: url };
  const kept = tab.hist.slice(0, tab.hi + 1);
  const hist = kept.at(-1) === url ? kept : [...kept, url];
  return { ...tab, cur: url, hist, hi: hist.length - 1 };
}

function ensureActivePreviewTab(tabs: PreviewTabs): PreviewTabs {
  return activePreviewTab(tabs) ? tabs : appendTab(tabs, {});
}

/** `bump`: the frame opens the address afresh. */
export function navigateActiveTab(
  tabs: PreviewTabs,
  url: string,
  push = true,
  bump = true,
): PreviewTabs {
  const ensured = ensureActivePreviewTab(tabs);
  const navigated = changeTab(ensured, ensured.active, (tab) => {
    const moved = pushHistory(tab, url, push);
    return bump ? { ...moved, load: moved.load + 1 } : moved;
  });
  return withoutError(navigated);
}

/** Back (-1) or forward (+1). Null where the history ends. */
export function stepTabHistory(tabs: PreviewTabs, delta: number): PreviewTabs | null {
  const { hist, hi } = activePreviewTab(tabs) ?? NO_PREVIEW_TABS;
  const cur = hist[hi + delta];
  if (cur === undefined) return null;
  return withoutError(
    changeTab(tabs, tabs.active, (tab) => ({ ...tab, cur, hi: hi + delta, load: tab.load + 1 })),
  );
}

export function reloadActiveTab(tabs: PreviewTabs): PreviewTabs {
  return changeTab(tabs, tabs.active, (tab) => ({ ...tab, load: tab.load + 1 }));
}

/** What a frame reports of the page inside it. */
export function applyTabNavigation(
  tabs: PreviewTabs,
  tabId: number,
  url: string,
  title?: string,
  push = true,
): PreviewTabs {
  return changeTab(tabs, tabId, (tab) => {
    const moved = url === tab.cur ? tab : pushHistory(tab, url, push);
    return title === undefined || title === moved.title ? moved : { ...moved, title };
  });
}

/** Shows the address in the tab that has it, else in an active blank one, else in a new one. */
export function openPreviewAddress(tabs: PreviewTabs, url: string): PreviewTabs {
  const held = tabs.tabs.find(({ cur }) => cur === url);
  if (held) return withoutError(activate(tabs, held.id));
  const isBlank = activePreviewTab(tabs)?.cur === null;
  return isBlank ? navigateActiveTab(tabs, url) : openInNewPreviewTab(tabs, url);
}

export function openInNewPreviewTab(tabs: PreviewTabs, url: string): PreviewTabs {
  return withoutError(appendTab(tabs, { cur: url, hist: [url], hi: 0, load: 1 }));
}

export function newBlankPreviewTab(tabs: PreviewTabs): PreviewTabs {
  return withoutError(appendTab(tabs, {}));
}

export function selectPreviewTab(tabs: PreviewTabs, tabId: number): PreviewTabs {
  const isOther = tabId !== tabs.active && tabs.tabs.some(({ id }) => id === tabId);
  return isOther ? withoutError(activate(tabs, tabId)) : tabs;
}

/** The tab that moves into the place of the active one becomes active. */
export function closePreviewTab(tabs: PreviewTabs, tabId: number): PreviewTabs {
  const index = tabs.tabs.findIndex(({ id }) => id === tabId);
  if (index === -1) return tabs;
  const rest = tabs.tabs.toSpliced(index, 1);
  const active = tabId === tabs.active ? ((rest[index] ?? rest.at(-1))?.id ?? -1) : tabs.active;
  return withoutError(syncActiveTab({ ...tabs, tabs: rest, active }));
}

export function closeOtherPreviewTabs(tabs: PreviewTabs, tabId: number): PreviewTabs {
  const kept = tabs.tabs.filter(({ id }) => id === tabId);
  if (kept.length === 0) return tabs;
  const alone = tabs.tabs.length === 1 ? tabs : { ...tabs, tabs: kept };
  return withoutError(activate(alone, tabId));
}

/** Puts the site of an address in front of the list, under the title that it had if none is given. */
export function rememberPreviewSite(tabs: PreviewTabs, url: string, title = ''): PreviewTabs {
  const address = URL.parse(url);
  if (!address) return tabs;

  const held = tabs.list.find((site) => URL.parse(site.url)?.host === address.host);
  const newTitle = title || held?.title;
  if (held && held === tabs.list[0] && held.title === newTitle) return tabs;

  const site = { url: held?.url ?? `${address.origin}/`, ...(newTitle && { title: newTitle }) };
  return { ...tabs, list: [site, ...tabs.list.filter((other) => other !== held)] };
}

/** In the language of the moment. */
export function previewTabLabel({ cur, title }: PreviewTab): string {
  if (cur === null) return translate(previewTexts.newTab);
  return title?.trim() || URL.parse(cur)?.host || cur;
}

function appendTab(tabs: PreviewTabs, fields: Partial<PreviewTab>): PreviewTabs {
  const id = tabs.nextId;
  const tab: PreviewTab = { id, cur: null, hist: NO_HISTORY, hi: -1, load: 0, ...fields };
  return syncActiveTab({ ...tabs, tabs: [...tabs.tabs, tab], active: id, nextId: id + 1 });
}

function activate(tabs: PreviewTabs, active: number): PreviewTabs {
  return active === tabs.active ? tabs : syncActiveTab({ ...tabs, active });
}

function changeTab(
  tabs: PreviewTabs,
  tabId: number,
  change: (tab: PreviewTab) => PreviewTab,
): PreviewTabs {
  const index = tabs.tabs.findIndex(({ id }) => id === tabId);
  const tab = tabs.tabs[index];
  const changed = tab && change(tab);
  if (!changed || changed === tab) return tabs;
  return syncActiveTab({ ...tabs, tabs: tabs.tabs.with(index, changed) });
}

function withoutError(tabs: PreviewTabs): PreviewTabs {
  return tabs.err ? { ...tabs, err: false } : tabs;
}
