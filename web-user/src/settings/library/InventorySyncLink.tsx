import { useState } from 'react';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { isCloudVm } from '#computer/machines/index.ts';
import { useT } from '#kit/text/useT.ts';
import { isCancelledError, libraryErrorText } from './helperFailure.ts';
import { libraryTexts as texts } from './libraryTexts.ts';
import type { LibraryMachine } from './useLibraryData.ts';

export interface InventorySyncLinkProps {
  machine: LibraryMachine;
  syncOn: boolean;
  /** Settles when the machine's items are loaded again. */
  onChanged: () => Promise<void>;
}

/** Ends or begins the reports of a machine, where the user can decide that from here. */
export function InventorySyncLink({ machine, syncOn, onChanged }: InventorySyncLinkProps) {
  const t = useT();
  const { call, me, deviceInventory } = useSettingsEnv();
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState<unknown>();
  const own = machine.isHere ? deviceInventory : undefined;
  // This computer begins with a scan, in the dialog for that.
  if (!isCloudVm(machine) && !(own && syncOn)) return null;

  async function change(): Promise<void> {
    const enabled = !syncOn;
    setIsBusy(true);
    setError(undefined);
    try {
      if (own) {
        await own.setSync(enabled);
      } else {
        const { workspace_id } = me.workspace;
        const { machine_id } = machine;
        await call('machine.SetInventorySync', { workspace_id, machine_id, enabled });
      }
      await onChanged();
    } catch (failure) {
      if (!isCancelledError(failure)) setError(failure);
    } finally {
      setIsBusy(false);
    }
  }

  return (
    <>
      <button type="button" className="lb-link" disabled={isBusy} onClick={() => void change()}>
        {t(syncOn ? texts.stopSync : texts.startSync)}
      </button>
      {error !== undefined && (
        <span className="lb-failure" role="alert">
          {libraryErrorText(error)}
        </span>
      )}
    </>
  );
}
