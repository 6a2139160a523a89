import type { InventoryRecord, Plugin } from '@qd/contracts/plugin.ts';
import { useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { machineDisplayName } from '#computer/machines/index.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import {
  Button,
  classNames,
  ErrorBanner,
  Icon,
  IconButton,
  LoadingRow,
  PageTitle,
  SegmentedControl,
  leaveRow,
  useToast,
} from '#kit/ui/index.ts';
import { NothingHere } from '../panes/NothingHere.tsx';
import { inventoryKey } from './cloudMatch.ts';
import { isCancelledError, libraryErrorText } from './helperFailure.ts';
import { InventorySyncLink } from './InventorySyncLink.tsx';
import './library.css';
import { LibraryItemDetail } from './LibraryItemDetail.tsx';
import { LibraryItemRow } from './LibraryItemRow.tsx';
import {
  cloudRows,
  deviceRows,
  rowsOfTab,
  searchRows,
  type LibraryRow,
  type LibraryTab,
} from './libraryRows.ts';
import { libraryTexts as texts } from './libraryTexts.ts';
import { LibraryToolbar } from './LibraryToolbar.tsx';
import { AddToLibraryDialog } from './mcp/AddToLibraryDialog.tsx';
import { McpServerForm } from './mcp/McpServerForm.tsx';
import { SyncFromDeviceDialog } from './sync/SyncFromDeviceDialog.tsx';
import {
  machineLabel,
  useCloudPlugins,
  useLibraryMachines,
  useMachineInventory,
} from './useLibraryData.ts';

/** What the user has open above the list, or in its place. */
type Opened =
  | { kind: 'detail'; row: LibraryRow }
  | { kind: 'add' }
  | { kind: 'sync'; machineId?: string; preselect?: string }
  | { kind: 'form'; plugin?: Plugin };

export interface LibraryPaneProps {
  /** The machine to begin with. */
  device?: string;
}

/** The plugins, skills and MCP servers that agents can load, in the cloud and on each machine. */
export function LibraryPane({ device }: LibraryPaneProps) {
  const t = useT();
  const toast = useToast();
  const { call, me, deviceInventory } = useSettingsEnv();
  const workspaceName = me.workspace.name || t(texts.personalWorkspace);

  const [location, setLocation] = useState(device || 'cloud');
  const [tab, setTab] = useState<LibraryTab>('plugin');
  const [query, setQuery] = useState<string>();
  const [notice, setNotice] = useState<string>();
  const [opened, setOpened] = useState<Opened>();
  const close = () => setOpened(undefined);
  const searchField = useRef<HTMLInputElement>(null);
  const list = useRef<HTMLDivElement>(null);

  const plugins = useCloudPlugins();
  const machines = useLibraryMachines();
  const machine = machines.data?.find(({ machine_id }) => machine_id === location);
  const inventory = useMachineInventory(machine?.machine_id);
  // Until the machines are known, one that was asked for isn't taken for the cloud.
  const isFinding = location !== 'cloud' && !machines.data && machines.loading;
  const isCloud = !machine && !isFinding;
  const isOnline = machine?.status === 'online';
  const isSwitchable = isCloud || (machine?.isHere && isOnline && deviceInventory !== undefined);
  const scope = machine ? machineLabel(machine, t) : t(texts.cloudTasks);

  const machineNames = Object.fromEntries(
    (machines.data ?? []).map((one) => [one.machine_id, t(machineDisplayName(one))]),
  );
  const rows = isCloud
    ? plugins.data && cloudRows(plugins.data, machineNames, t)
    : inventory.data && deviceRows(inventory.data.records, plugins.data ?? [], t);
  const shown = rows && searchRows(rowsOfTab(rows, tab), query ?? '');
  const loadError = isCloud ? (plugins.error ?? machines.error) : inventory.error;

  function retry(): void {
    if (!isCloud) void inventory.reload();
    if (isCloud && plugins.error !== undefined) void plugins.reload();
    if (isCloud && machines.error !== undefined) void machines.reload();
  }

  function goTo(place: string): void {
    setLocation(place);
    setQuery((now) => (now === undefined ? now : ''));
    setNotice(undefined);
  }

  async function toggle({ cloud, device: own }: LibraryRow, enabled: boolean): Promise<void> {
    try {
      if (cloud) {
        const { plugin_id } = cloud.plugin;
        const saved = await call<Plugin>('plugin.SetPluginEnabled', { plugin_id, enabled });
        plugins.update((all) => all.map((one) => (one.plugin_id === plugin_id ? saved : one)));
        setNotice(t(texts.savedCloud));
      } else if (own && deviceInventory) {
        const { item_id } = own.record;
        const saved = await deviceInventory.setItemEnabled(item_id, enabled);
        const change = (record: InventoryRecord) => saved ?? { ...record, enabled };
        inventory.update((all) => all.map((one) => (one.item_id === item_id ? change(one) : one)));
        setNotice(t(texts.savedDevice));
      }
    } catch (error) {
      if (isCancelledError(error)) return;
      toast(t(texts.wentWrong, { why: libraryErrorText(error) }), { error: true });
    }
  }

  if (opened?.kind === 'form') {
    const leave = () => {
      flushSync(close);
      list.current?.focus({ preventScroll: true });
    };
    return (
      <McpServerForm
        plugin={opened.plugin}
        onExit={leave}
        onDone={(message) => {
          leave();
          setTab('mcp');
          setNotice(message);
          void plugins.reload();
        }}
      />
    );
  }

  const openSync = () => setOpened({ kind: 'sync', machineId: machine?.machine_id });
  return (
    <div className="lb">
      <PageTitle
        title={t(texts.plugins)}
        desc={
          <span className="lb-workspace">
            <Icon name="grid" size={14} />
            {workspaceName}
          </span>
        }
      />
      <ErrorBanner error={loadError} format={libraryErrorText} onRetry={retry} />
      <LibraryToolbar
        location={isCloud ? 'cloud' : location}
        machines={machines.data}
        onLocation={goTo}
        query={query}
        onQuery={setQuery}
        searchField={searchField}
        onAdd={() => setOpened({ kind: 'add' })}
        onSync={openSync}
      />
      <SegmentedControl
        semantics="tabs"
        className="lb-tabs"
        label={t(commonWords.type)}
        value={tab}
        options={[
          { value: 'all' as const, text: commonWords.all },
          { value: 'plugin' as const, text: texts.plugins },
          { value: 'skill' as const, text: texts.skills },
          { value: 'mcp' as const, text: texts.mcp },
        ].map(({ value, text }) => ({
          value,
          label: (
            <>
              {t(text)} <small>{rows && rowsOfTab(rows, value).length}</small>
            </>
          ),
        }))}
        onChange={setTab}
      />
      <div className="lb-context">
        {/* In the same line, so that the list keeps its place below the pointer. */}
        <span className="lb-notice" role="status">
          {notice && (
            <>
              <Icon name="info" size={14} />
              {notice}
              <IconButton
                icon="close"
                size="sm"
                label={t(texts.dismiss)}
                onClick={() => setNotice(undefined)}
              />
            </>
          )}
        </span>
        {!notice && <span>{t(isCloud ? texts.cloudContext : texts.deviceContext)}</span>}
        {machine && inventory.data && (
          <InventorySyncLink
            key={machine.machine_id}
            machine={machine}
            syncOn={inventory.data.syncOn}
            onChanged={inventory.reload}
          />
        )}
        {machine && (
          <span className={classNames('lb-status', isOnline && 'is-online')}>
            {t(isOnline ? texts.online : texts.offline)}
          </span>
        )}
      </div>
      <div
        ref={list}
        className="lb-panel"
        role="tabpanel"
        aria-label={t(texts.plugins)}
        tabIndex={-1}
      >
        {!shown && loadError === undefined && <LoadingRow card />}
        {shown && shown.length > 0 && (
          <div className="sgroup">
            {shown.map((row) => (
              <LibraryItemRow
                key={row.id}
                row={row}
                scope={scope}
                locked={!isSwitchable}
                onToggle={(enabled) => toggle(row, enabled)}
                onManage={() => setOpened({ kind: 'detail', row })}
              />
            ))}
          </div>
        )}
        {shown?.length === 0 &&
          (query?.trim() ? (
            <NothingHere
              icon="search"
              action={
                <Button
                  onClick={() => {
                    setQuery('');
                    searchField.current?.focus();
                  }}
                >
                  {t(texts.clearSearch)}
                </Button>
              }
            >
              {t(texts.noMatches)}
            </NothingHere>
          ) : (
            <NothingHere
              icon="plugin2"
              action={<Button onClick={openSync}>{t(texts.syncFromDevice)}</Button>}
            >
              {t(texts.nothing)}
            </NothingHere>
          ))}
      </div>
      {opened?.kind === 'detail' && (
        <LibraryItemDetail
          row={opened.row}
          workspaceName={workspaceName}
          machineName={machine && machineLabel(machine, t)}
          canSync={Boolean(
            machine?.isHere && isOnline && deviceInventory && !opened.row.device?.localPath,
          )}
          onClose={close}
          onEdit={() => setOpened({ kind: 'form', plugin: opened.row.cloud?.plugin })}
          onSync={() => {
            const item = opened.row.device?.record.item;
            const preselect = item && inventoryKey(item);
            setOpened({ kind: 'sync', machineId: machine?.machine_id, preselect });
          }}
          onStopped={() => {
            const id = opened.row.cloud?.plugin.plugin_id;
            // The dialog gives the focus back to the item's row, which is about to go.
            flushSync(close);
            if (document.activeElement instanceof HTMLElement) {
              leaveRow(document.activeElement, list.current);
            }
            plugins.update((all) => all.filter(({ plugin_id }) => plugin_id !== id));
            setNotice(t(texts.sharingStopped));
          }}
        />
      )}
      {opened?.kind === 'add' && (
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
          onManual={() => setOpened({ kind: 'form' })}
          onImported={(n, kind) => {
            close();
            setTab(kind);
            setQuery(undefined);
            setNotice(t(texts.imported, { n }));
            void plugins.reload();
          }}
        />
      )}
      {opened?.kind === 'sync' && (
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
            setTab('all');
          }}
        />
      )}
    </div>
  );
}
