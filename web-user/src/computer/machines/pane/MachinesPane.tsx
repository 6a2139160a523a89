import { serviceNow } from '@qd/browser/serviceClock.ts';
import type { Machine } from '@qd/contracts/machine.ts';
import { Fragment, useState } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useProgramDeviceId, useThisDeviceId } from '#app/platformHooks.ts';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { useAsyncData } from '#app/useAsyncData.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, ErrorBanner, errorMessage, Icon, LoadingRow, PageTitle } from '#kit/ui/index.ts';
import { listMachinesCached } from '../machineLists.ts';
import { groupMachineRecords } from './machineFacts.ts';
import { MachineDetail } from './MachineDetail.tsx';
import { MachineRow } from './MachineRow.tsx';
import { paneTexts as texts } from './paneTexts.ts';
import './machinesPane.css';

export interface MachinesPaneProps {
  /** Tasks can work on devices. */
  exec: boolean;
  /** The machine to show instead of the list. It stands in the page's address. */
  anchor?: string;
}

/** The machines on which tasks can work. */
export function MachinesPane({ exec, anchor }: MachinesPaneProps) {
  const { api, platform } = useAppServices();
  const { me, navigate } = useSettingsEnv();
  const { workspace_id: workspaceId } = me.workspace;
  const thisDeviceId = useThisDeviceId();
  const programDeviceId = useProgramDeviceId();
  const { data, error, reload } = useAsyncData(
    // What the user has just changed must show, here and for everybody else.
    () => listMachinesCached(api, workspaceId, 0),
    [api, workspaceId],
  );

  const isDevice = ({ device_id: id }: Machine, ...ids: (string | null)[]) =>
    id !== undefined && ids.includes(id);
  const selected = data?.find(({ machine_id }) => machine_id === anchor);
  if (selected) {
    return (
      <MachineDetail
        key={selected.machine_id}
        machine={selected}
        exec={exec}
        isCurrent={isDevice(selected, programDeviceId, thisDeviceId, platform.deviceId())}
        canEdit={
          exec &&
          selected.kind === 'desktop' &&
          platform.helper !== undefined &&
          isDevice(selected, programDeviceId)
        }
        onBack={() => navigate({ pane: 'machines' })}
        onChanged={reload}
      />
    );
  }
  return (
    <MachineList
      machines={data}
      error={error}
      onRetry={() => void reload()}
      isThisDevice={(machine) => isDevice(machine, thisDeviceId)}
      onOpen={({ machine_id }) => navigate({ pane: 'machines', anchor: machine_id })}
    />
  );
}

interface MachineListProps {
  machines: readonly Machine[] | undefined;
  error: unknown;
  onRetry: () => void;
  isThisDevice: (machine: Machine) => boolean;
  onOpen: (machine: Machine) => void;
}

function MachineList({ machines, error, onRetry, isThisDevice, onOpen }: MachineListProps) {
  const t = useT();
  const { name } = useSettingsEnv().me.workspace;
  const [nowMs] = useState(serviceNow);
  const [unfolded, setUnfolded] = useState<string>();
  const groups = groupMachineRecords(machines ?? [], isThisDevice);

  return (
    <>
      <PageTitle
        title={t(texts.title)}
        desc={
          name && (
            <span className="mc-l">
              <Icon name="grid" />
              {name}
            </span>
          )
        }
      />
      {!machines && (
        <ErrorBanner
          error={error}
          format={(cause) => t(texts.loadFailed, { err: errorMessage(cause) })}
          onRetry={onRetry}
        />
      )}
      {!machines && error === undefined && <LoadingRow card />}
      {machines?.length === 0 && (
        <div className="sgroup empty">
          <Icon name="computer" size={22} />
          <b>{t(texts.none)}</b>
          <span>{t(texts.noneDesc)}</span>
        </div>
      )}
      {groups.length > 0 && (
        <ul className="sgroup" aria-label={t(texts.title)}>
          {groups.map(({ head, older }) => {
            const { machine_id: id } = head;
            const isOpen = unfolded === id;
            return (
              <Fragment key={id}>
                <MachineRow
                  machine={head}
                  nowMs={nowMs}
                  isThisDevice={isThisDevice(head)}
                  onOpen={() => onOpen(head)}
                />
                {older.length > 0 && (
                  <li className="srow mc-f">
                    <span className="ic" />
                    <small className="tx" data-tip={t(texts.olderWhy)}>
                      {t(texts.older, { n: older.length })}
                    </small>
                    <Button
                      variant="ghost"
                      size="sm"
                      aria-expanded={isOpen}
                      onClick={() => setUnfolded(isOpen ? undefined : id)}
                    >
                      {t(isOpen ? texts.hide : texts.show)}
                    </Button>
                  </li>
                )}
                {isOpen &&
                  older.map((machine) => (
                    <MachineRow
                      key={machine.machine_id}
                      machine={machine}
                      nowMs={nowMs}
                      isOlder
                      onOpen={() => onOpen(machine)}
                    />
                  ))}
              </Fragment>
            );
          })}
        </ul>
      )}
    </>
  );
}
