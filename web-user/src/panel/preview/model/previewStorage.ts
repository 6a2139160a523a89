import { isRecord, parseJson } from '@qd/core/json.ts';
import { cutText } from '@qd/core/text.ts';
import { readLocalStorage, writeLocalStorage } from '#app/platform/storage/localStorage.ts';
import {
  navigateActiveTab,
  NO_PREVIEW_TABS,
  type PreviewSite,
  type PreviewTabs,
} from './previewTabModel.ts';

// What a session's preview keeps over a reload of the page: its sites and where it was last. Addresses
// are kept without the names and passwords that may stand in them.

const KEY_PREFIX = 'qd.preview.';
const MAX_STORED_SITES = 20;
const MAX_TITLE_LENGTH = 80;

export type PreviewStorage = Pick<Storage, 'getItem' | 'setItem'>;

export function savePreviewTabs(
  storage: PreviewStorage | undefined,
  sessionId: string,
  { list, cur }: PreviewTabs,
): void {
  const stored = {
    list: list.slice(0, MAX_STORED_SITES),
    cur: cur === null ? null : withoutCredentials(cur),
  };
  writeLocalStorage(storage, KEY_PREFIX + sessionId, JSON.stringify(stored));
}

export function loadPreviewTabs(
  storage: PreviewStorage | undefined,
  sessionId: string,
): PreviewTabs {
  const stored = parseJson(readLocalStorage(storage, KEY_PREFIX + sessionId) ?? '');
  if (!isRecord(stored)) return NO_PREVIEW_TABS;
  const list = Array.isArray(stored.list) ? stored.list.flatMap(readSite) : [];
  const tabs: PreviewTabs = { ...NO_PREVIEW_TABS, list };
  return isWebAddress(stored.cur) ? navigateActiveTab(tabs, stored.cur, true, false) : tabs;
}

function readSite(site: unknown): PreviewSite[] {
  if (!isRecord(site) || !isWebAddress(site.url)) return [];
  const title = typeof site.title === 'string' ? cutText(site.title, MAX_TITLE_LENGTH) : '';
  return [{ url: site.url, ...(title && { title }) }];
}

function isWebAddress(url: unknown): url is string {
  return typeof url === 'string' && /^https?:\/\//.test(url);
}

function withoutCredentials(url: string): string {
  const address = URL.parse(url);
  if (!address || (!address.username && !address.password)) return url;
  address.username = '';
  address.password = '';
  return address.href;
}
