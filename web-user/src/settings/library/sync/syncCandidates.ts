import type { InventoryRecord, Plugin } from '@qd/contracts/plugin.ts';
import type { InventoryItem } from '#app/settings-bridge/index.ts';
import { findCloudMatch, hasLocalPath, inventoryKey, libraryName } from '../cloudMatch.ts';
import { libraryTexts } from '../libraryTexts.ts';
import { syncTexts as texts } from './syncTexts.ts';

/** One item that was found on the device. */
export interface SyncCandidate {
  key: string;
  scan: InventoryItem;
  /** What the workspace knows of it, once it was reported. */
  record?: InventoryRecord;
  name: string;
  version?: string;
  alreadyShared: boolean;
  /** The library has another plugin of this name, or another version. */
  conflict?: { pluginId: string; version?: string };
  localPath: boolean;
  plaintext: boolean;
  hooks: boolean;
}

export function buildSyncCandidates(
  found: readonly InventoryItem[],
  records: readonly InventoryRecord[],
  plugins: readonly Plugin[],
): SyncCandidate[] {
  const byKey = new Map(records.map((record) => [inventoryKey(record.item), record]));
  return found.map((scan) => {
    const key = inventoryKey(scan);
    const record = byKey.get(key);
    const version = record?.item.version;
    const promotedId = record?.promoted_plugin_id;
    const match = findCloudMatch(plugins, scan, promotedId);
    const alreadyShared =
      match !== undefined &&
      (match.version && version ? match.version === version : match.plugin_id === promotedId);
    return {
      key,
      scan,
      record,
      name: libraryName(scan),
      version,
      alreadyShared,
      conflict:
        match && !alreadyShared ? { pluginId: match.plugin_id, version: match.version } : undefined,
      localPath: record !== undefined && hasLocalPath(record),
      plaintext: scan.hasPlaintextSecret,
      hooks: scan.hasHooks,
    };
  });
}

/** What the user has decided about the candidates, by key. */
export interface SyncChoices {
  selected: ReadonlySet<string>;
  /** Those that take the place of what the library has. */
  replacing: ReadonlySet<string>;
  /** The workspace's secrets that stand for credentials in plain text. */
  secretNames: ReadonlyMap<string, string>;
}

export function candidateSelectable(
  { key, localPath, plaintext, alreadyShared }: SyncCandidate,
  { secretNames }: Pick<SyncChoices, 'secretNames'>,
): boolean {
  return !localPath && !alreadyShared && (!plaintext || secretNames.has(key));
}

export function candidateNote(
  { key, alreadyShared, localPath, plaintext, hooks }: SyncCandidate,
  { secretNames }: Pick<SyncChoices, 'secretNames'>,
) {
  if (alreadyShared) return texts.alreadyShared;
  if (localPath) return texts.localPath;
  if (plaintext && !secretNames.has(key)) return texts.secretRequired;
  return hooks ? libraryTexts.includesHooks : undefined;
}

export function candidatesToSync(
  candidates: readonly SyncCandidate[],
  choices: SyncChoices,
): SyncCandidate[] {
  return candidates.filter(
    (candidate) =>
      choices.selected.has(candidate.key) &&
      candidateSelectable(candidate, choices) &&
      (!candidate.conflict || choices.replacing.has(candidate.key)),
  );
}
