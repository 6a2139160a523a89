/*
 * Drives the dialog that scans this computer and uploads the chosen items to the workspace's
 * library. A scan turns the device's inventory, the reported records and the cloud's plugins into
 * candidates; the user's choices then decide which of them are wanted, and a run takes those. Both
 * steps pass through `go`, which owns the phase and the error. The outcome of a run flows back
 * into the candidates, the completed keys and the failures, and a retry starts from these.
 */
import type { Plugin } from '@qd/contracts/plugin.ts';
import { useState } from 'react';
import { listSecrets } from '#app/secrets/index.ts';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { useAsyncData } from '#app/useAsyncData.ts';
import { isCancelledError } from '../helperFailure.ts';
import { listInventory } from '../listInventory.ts';
import { runInventorySync, type FailedCandidate } from './runInventorySync.ts';
import {
  buildSyncCandidates,
  candidatesToSync,
  type SyncCandidate,
  type SyncChoices,
} from './syncCandidates.ts';

export interface DeviceSyncOptions {
  machineId: string | undefined;
  /** The workspace's library. */
  cloud: readonly Plugin[];
  /** The candidate to begin with. */
  preselect: string | undefined;
  /** Something may have reached the library. */
  onSynced: () => void;
}

/**
 * Takes items of this computer into the library.
 *
 *   choose ⇄ scanning → select ⇄ syncing ⇄ done
 *
 * The host asks the user on the way. Who declines is back where the step began.
 */
export type SyncPhase = 'choose' | 'scanning' | 'select' | 'syncing' | 'done';

export function useDeviceSync({ machineId = '', cloud, preselect, onSynced }: DeviceSyncOptions) {
  const { call, me, deviceInventory } = useSettingsEnv();
  const { workspace_id: workspaceId } = me.workspace;
  const { data: secrets = [] } = useAsyncData(
    () => listSecrets(call, { scope: 'workspace', scope_id: workspaceId }),
    [call, workspaceId],
  );
  const [phase, setPhase] = useState<SyncPhase>('choose');
  const [error, setError] = useState<unknown>();
  const [candidates, setCandidates] = useState<readonly SyncCandidate[]>([]);
  // Kept by candidate key and apart from the candidates, so a preselected key can be set before
  // any scan has found its item.
  const [choices, setChoices] = useState<SyncChoices>({
    selected: new Set(preselect ? [preselect] : []),
    replacing: new Set(),
    secretNames: new Map(),
  });
  const [acknowledgeHooks, setAcknowledgeHooks] = useState(false);
  const [complete, setComplete] = useState<ReadonlySet<string>>(new Set());
  const [failed, setFailed] = useState<readonly FailedCandidate[]>([]);

  /** One step. When it can't be done, the dialog returns to the phase `from`. */
  async function go(from: SyncPhase, during: SyncPhase, step: () => Promise<void>): Promise<void> {
    setError(undefined);
    setPhase(during);
    try {
      await step();
    } catch (failure) {
      setPhase(from);
      // Declining isn't an error: the phase goes back and no message is shown.
      if (!isCancelledError(failure)) setError(failure);
    }
  }

  const scan = (): Promise<void> =>
    go('choose', 'scanning', async () => {
      if (!deviceInventory) return;
      const { records, syncOn } = await listInventory(call, workspaceId, machineId);
      // Has to come before the scan, and only when it is off. If it is declined, the throw skips
      // the scan and `go` returns to `choose`.
      if (!syncOn) await deviceInventory.setSync(true);
      setCandidates(buildSyncCandidates(await deviceInventory.scan(), records, cloud));
      setPhase('select');
    });

  const sync = (wanted: readonly SyncCandidate[]): Promise<void> =>
    go('select', 'syncing', async () => {
      if (!deviceInventory) return;
      const operations = {
        ...deviceInventory,
        // Asks again at each call, so the run doesn't rely on the records that were there at the
        // scan.
        listRecords: async () => (await listInventory(call, workspaceId, machineId)).records,
        deletePlugin: (plugin_id: string) => call('plugin.DeletePlugin', { plugin_id }),
      };
      // Only a conflict that the user chose to replace gets an entry, from the candidate's key to
      // the cloud plugin's id. With `a` in conflict with p1 and marked, and `b` in conflict with
      // p2 and not marked, the map is a → p1.
      const replace = new Map(
        wanted.flatMap(({ key, conflict }) =>
          conflict && choices.replacing.has(key) ? [[key, conflict.pluginId]] : [],
        ),
      );
      const { secretNames } = choices;
      const run = await runInventorySync(operations, wanted, {
        acknowledgeHooks,
        replace,
        secretNames,
      });
      // Candidates that weren't part of the run have no record in it and keep their own.
      setCandidates((now) =>
        now.map((one) => ({ ...one, record: run.records.get(one.key) ?? one.record })),
      );
      // Adds to earlier runs instead of starting over: 3 complete and then 1 on retry count as 4,
      // and a key that completes twice counts once.
      setComplete((now) => new Set([...now, ...run.complete.map(({ key }) => key)]));
      setFailed(run.failed);
      setPhase('done');
      onSynced();
    });

  // Derived on each render, so it can't lag behind the choices.
  const wanted = candidatesToSync(candidates, choices);
  return {
    phase,
    error,
    candidates,
    choices,
    wanted,
    acknowledgeHooks,
    setAcknowledgeHooks,
    completeCount: complete.size,
    failed,
    scan,
    canScan: deviceInventory !== undefined,
    /** What the workspace's secrets are called. */
    secretNames: secrets.map(({ name }) => name),
    sync: () => sync(wanted),
    // Looks the failed keys up among the current candidates, which carry the records of the last
    // run. Choices are read anew too, so a secret named since then counts.
    retry: () => sync(candidates.filter(({ key }) => failed.some((one) => one.key === key))),
    /** For another device. */
    reset() {
      setPhase('choose');
      setError(undefined);
      setAcknowledgeHooks(false);
      setChoices((now) => ({ ...now, selected: new Set() }));
    },
    select: (key: string, isSelected: boolean) =>
      setChoices((now) => ({ ...now, selected: withMember(now.selected, key, isSelected) })),
    replace: (key: string, isReplacing: boolean) =>
      setChoices((now) => ({ ...now, replacing: withMember(now.replacing, key, isReplacing) })),
    /** Makes the candidate one that can be taken, and takes it. */
    nameSecret: (key: string, secretName: string) =>
      setChoices((now) => ({
        ...now,
        selected: withMember(now.selected, key, true),
        secretNames: new Map(now.secretNames).set(key, secretName),
      })),
  };
}

export type DeviceSync = ReturnType<typeof useDeviceSync>;

function withMember(
  keys: ReadonlySet<string>,
  key: string,
  isMember: boolean,
): ReadonlySet<string> {
  // A copy, because React skips the render when state keeps the same identity, and the earlier set
  // may still be in use.
  const changed = new Set(keys);
  if (isMember) changed.add(key);
  else changed.delete(key);
  return changed;
}
