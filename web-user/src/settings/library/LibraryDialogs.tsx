import type { Plugin } from '@qd/contracts/plugin.ts';
import type { RefObject } from 'react';
import { flushSync } from 'react-dom';
import { useT } from '#kit/text/useT.ts';
import { leaveRow } from '#kit/ui/index.ts';
import { inventoryKey } from './cloudMatch.ts';
import { LibraryItemDetail } from './LibraryItemDetail.tsx';
import type { LibraryRow, LibraryTab } from './libraryRows.ts';
import { libraryTexts as texts } from './libraryTexts.ts';
import { AddToLibraryDialog } from './mcp/AddToLibraryDialog.tsx';
import { SyncFromDeviceDialog } from './sync/SyncFromDeviceDialog.tsx';
import type { Library } from './useLibrary.ts';
import { machineLabel } from './useLibraryData.ts';

/** What the user has open above the list, or in its place. */
export type Opened =
  | { kind: 'detail'; row: LibraryRow }
  | { kind: 'add' }
  | { kind: 'sync'; machineId?: string; preselect?: string }
  | { kind: 'form'; plugin?: Plugin };

/** What of the library the user looks at. */
export interface LibraryView {
  /** `cloud`, or a machine's id. */
  location: string;
  tab: LibraryTab;
  /** Undefined while the search is closed. */
  query?: string;
  /** What has just been done. */
  notice?: string;
}

export interface LibraryDialogsProps {
  opened: Opened | undefined;
  onOpen: (next: Opened | undefined) => void;
  library: Library;
  tab: LibraryTab;
  show: (change: Partial<LibraryView>) => void;
  goTo: (location: string) => void;
  workspaceName: string;
  list: RefObject<HTMLElement | null>;
}

/** What opens above the list. */
export function LibraryDialogs(props: LibraryDialogsProps) {
  const { opened, onOpen, library, tab, show, goTo, workspaceName, list } = props;
  const { plugins, machines, machine, inventory, isCloud, isOnline, isWithinReach } = library;
  const t = useT();
  const close = () => onOpen(undefined);

  function dropStopped(pluginId: string | undefined): void {
    // The dialog gives the focus back to the item's row, which is about to go.
    flushSync(close);
    if (document.activeElement instanceof HTMLElement) {
      leaveRow(document.activeElement, list.current);
    }
    plugins.update((all) => all.filter(({ plugin_id }) => plugin_id !== pluginId));
    show({ notice: t(texts.sharingStopped) });
  }

  switch (opened?.kind) {
    case 'detail': {
      const { row } = opened;
      return (
        <LibraryItemDetail
          row={row}
          workspaceName={workspaceName}
          machineName={machine && machineLabel(machine, t)}
          canSync={isWithinReach && !row.device?.localPath}
          onClose={close}
          onEdit={() => onOpen({ kind: 'form', plugin: row.cloud?.plugin })}
          onSync={() => {
            const item = row.device?.record.item;
            const preselect = item && inventoryKey(item);
            onOpen({ kind: 'sync', machineId: machine?.machine_id, preselect });
          }}
          onStopped={() => dropStopped(row.cloud?.plugin.plugin_id)}
        />
      );
    }
    case 'add':
      return (
        <AddToLibraryDialog
          initialKind={tab === 'all' ? 'plugin' : tab}
          cloud={isCloud}
          destination={machine ? machineLabel(machine, t) : workspaceName}
          deviceOnline={isOnline}
          onClose={() => {
            close();
            // Some servers may have been saved before one failed.
            void plugins.reload();
          }}
          onManual={() => onOpen({ kind: 'form' })}
          onImported={(n, kind) => {
            close();
            show({ tab: kind, query: undefined, notice: t(texts.imported, { n }) });
            void plugins.reload();
          }}
        />
      );
    case 'sync':
      return (
        <SyncFromDeviceDialog
          initial={opened.machineId}
          preselect={opened.preselect}
          machines={machines.data ?? []}
          cloud={plugins.data ?? []}
          onClose={close}
          onSynced={() => {
            void plugins.reload();
            if (machine) void inventory.reload();
          }}
          onViewCloud={() => {
            close();
            goTo('cloud');
            show({ tab: 'all' });
          }}
        />
      );
    default:
      return null;
  }
}
