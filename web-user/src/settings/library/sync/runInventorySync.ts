/*
 * Shares chosen items one by one and gathers which succeeded and why the others didn't. Items
 * without a record are reported first, because promoting needs the `item_id` that only a record
 * has. Each item is then promoted; if a plugin of the same name blocks it and the user allowed
 * replacing, that plugin is deleted and the promotion tried once more. Errors of single items
 * become translated sentences, while errors of reporting reject the run before anything is
 * promoted.
 */
import type { InventoryRecord } from '@qd/contracts/plugin.ts';
import { parseHelperError } from '#app/helperErrors.ts';
import type { DeviceInventory } from '#app/settings-bridge/index.ts';
import { translate } from '#kit/text/language.ts';
import { inventoryKey } from '../cloudMatch.ts';
import { isCancelledError, libraryErrorText } from '../helperFailure.ts';
import type { SyncCandidate } from './syncCandidates.ts';
import { syncTexts as texts } from './syncTexts.ts';

export interface SyncOperations extends Pick<DeviceInventory, 'syncSelected' | 'promote'> {
  /** What the workspace knows of the device now. */
  listRecords: () => Promise<readonly InventoryRecord[]>;
  deletePlugin: (pluginId: string) => Promise<unknown>;
}

export interface SyncRunOptions {
  /**
   * Passed on only for items that have hooks.
   */
  acknowledgeHooks: boolean;
  /** By candidate, the plugin of the library that may be deleted for it. */
  replace: ReadonlyMap<string, string>;
  /** By candidate, the secret that stands for its credential. */
  secretNames: ReadonlyMap<string, string>;
}

export interface FailedCandidate {
  key: string;
  name: string;
  reason: string;
}

export interface SyncRun {
  complete: SyncCandidate[];
  failed: FailedCandidate[];
  /** What is known of the candidates now, by key. */
  records: ReadonlyMap<string, InventoryRecord>;
}

/**
 * Takes items of the device into the workspace's library. An item that fails is told in the result; the
 * run itself fails only when new items can't be reported.
 */
export async function runInventorySync(
  operations: SyncOperations,
  candidates: readonly SyncCandidate[],
  options: SyncRunOptions,
): Promise<SyncRun> {
  const records = await reportedRecords(operations, candidates);
  const run: SyncRun = { complete: [], failed: [], records };
  for (const candidate of candidates) {
    const { key, name } = candidate;
    const record = records.get(key);
    // An item may have no record even after reporting, when the new list no longer holds it. It
    // fails alone.
    const reason = record
      ? await shareItem(operations, candidate, record.item_id, options)
      : translate(texts.itemGone);
    if (reason === undefined) run.complete.push(candidate);
    else run.failed.push({ key, name, reason });
  }
  return run;
}

async function reportedRecords(
  { syncSelected, listRecords }: SyncOperations,
  candidates: readonly SyncCandidate[],
): Promise<ReadonlyMap<string, InventoryRecord>> {
  const records = new Map(candidates.flatMap(({ key, record }) => (record ? [[key, record]] : [])));
  const unreported = candidates.filter(({ record }) => !record);
  // When all are known, nothing is reported, and the user isn't stopped by a refusal of that step.
  if (unreported.length === 0) return records;

  await syncSelected(unreported.map(({ scan }) => scan));
  // The list may hold other items of the device; only those just reported are added.
  const keys = new Set(unreported.map(({ key }) => key));
  for (const record of await listRecords()) {
    const key = inventoryKey(record.item);
    if (keys.has(key)) records.set(key, record);
  }
  return records;
}

/** Why the item isn't in the library. Undefined when it is. */
async function shareItem(
  { promote, deletePlugin }: SyncOperations,
  { key, hooks }: SyncCandidate,
  itemId: string,
  { acknowledgeHooks, replace, secretNames }: SyncRunOptions,
): Promise<string | undefined> {
  const secretName = secretNames.get(key);
  const share = async () => {
    await promote(itemId, {
      ...(hooks && { acknowledgeHooks }),
      ...(secretName && { secretBindings: { [secretName]: secretName } }),
    });
  };
  // Undefined unless replacing was allowed for this item. Nothing is deleted then.
  const replacedId = replace.get(key);
  try {
    // Tried before any deletion, so the cloud's version is removed only when it really is in the
    // way.
    await share();
    return undefined;
  } catch (error) {
    const { reason } = parseHelperError(error);
    if (reason !== 'plugin_exists' || !replacedId) return syncFailureText(error, secretName);
  }

  try {
    await deletePlugin(replacedId);
  } catch (error) {
    // NOT_FOUND means that the plugin is gone already, which is what was wanted. Any other error
    // leaves it in place and ends the attempt.
    if (parseHelperError(error).code !== 'NOT_FOUND') {
      return translate(texts.cloudKept, { why: libraryErrorText(error) });
    }
  }
  try {
    await share();
    return undefined;
  } catch (error) {
    // The old version is gone and the new one didn't arrive, so the text must tell both.
    return translate(texts.cloudRemoved, { why: syncFailureText(error, secretName) });
  }
}

function syncFailureText(error: unknown, secretName = 'VARIABLE_NAME'): string {
  const { code, reason } = parseHelperError(error);
  if (isCancelledError(error)) return translate(texts.cancelled);
  // The cause may come as the code or as the reason: 'INVALID: … [reason=plaintext_secret]' has it
  // only in the reason. With the secret `KEY`, the text shows `${KEY}`.
  if (code === 'PLAINTEXT_SECRET' || reason === 'plaintext_secret') {
    return translate(texts.stillPlaintext, { ref: `\${${secretName}}` });
  }
  if (code === 'HOOKS_ACK_REQUIRED' || reason === 'hooks_ack_required') {
    return translate(texts.hooksFirst);
  }
  if (reason === 'plugin_exists') return translate(texts.nameTaken);
  if (reason === 'secret_not_found') return translate(texts.noSuchSecret);
  return libraryErrorText(error);
}
