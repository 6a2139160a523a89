import type { Machine } from '@qd/contracts/machine.ts';
import type { NewTaskPlaceProps } from '@qd/core/registry/entries.ts';
import type { TextPair } from '@qd/core/text.ts';
import { formatPair } from '@qd/core/text.ts';
import { useEffect, useMemo, useRef, useState, useSyncExternalStore } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useCaps, useThisDeviceId } from '#app/platformHooks.ts';
import { useT } from '#kit/text/useT.ts';
import { harnessDisplayName } from '#kit/ui/index.ts';
import { localOnlyHarnessText } from '../machines/execTexts.ts';
import { localRunAvailability } from '../machines/harnessDetection.ts';
import { execMachines, isCloudVm } from '../machines/machineRules.ts';
import {
  cloudDetailText,
  joinTexts,
  machineBlockText,
  machineUnavailableText,
  placeTexts as texts,
  plain,
  runHostReasonText,
} from '../machines/placeTexts.ts';
import { deviceOf, runLocationLabel, runPlaceIcon, type RunPlace } from '../machines/runPlaces.ts';
import { useHarnessDetect } from '../machines/useHarnessDetect.ts';
import {
  useMachinePolicies,
  useProjectReplicas,
  useWorkspaceMachines,
} from '../machines/useMachines.ts';
import { PlaceButton } from './PlaceButton.tsx';
import { RunEnvMenu } from './RunEnvMenu.tsx';
import { useMachineLinks } from './useMachineLinks.ts';

export interface NewTaskRunLocationProps extends NewTaskPlaceProps {
  /** Tasks can work on devices. */
  exec: boolean;
  /** Whole tasks can run on this computer. */
  harnessEntry: boolean;
}

/** The choice of where a new task runs. */
export function NewTaskRunLocation(props: NewTaskRunLocationProps) {
  const { projectId, harness, localExec, workspaceId, localDeviceId, localOnly } = props;
  const { cloudReady, onPickHost, hostReason, devices: hasDevices = props.exec } = props;
  const t = useT();
  const button = useRef<HTMLButtonElement>(null);
  const [isOpen, setIsOpen] = useState(false);
  const thisDevice = useThisDeviceId();
  const here = useLocalChoice(props.harnessEntry, harness);

  const known = useWorkspaceMachines(workspaceId, hasDevices);
  const machines = useMemo(
    () =>
      execMachines(known ?? []).filter((machine) => {
        // This computer has an entry of its own.
        const isHere = here.isOffered && Boolean(thisDevice) && machine.device_id === thisDevice;
        return isCloudVm(machine) || (hasDevices && !isHere);
      }),
    [known, hasDevices, here.isOffered, thisDevice],
  );
  const policies = useMachinePolicies(workspaceId, machines, isOpen && hasDevices);
  const replicas = useProjectReplicas(projectId, hasDevices);

  const machineId = props.execMachineId;
  const cur: RunPlace = here.isChosen ? { mode: 'local' } : { mode: 'cloud', machineId };
  const device = deviceOf(cur, machines);
  const links = useMachineLinks({ device, workspaceId });
  /** Why the one device that holds the project can't run tasks now. It stays chosen all the same. */
  const troubleOf = (machine: Machine | undefined) =>
    localOnly && machine && machine.device_id === localDeviceId
      ? machineUnavailableText(machine)
      : undefined;

  function reasonFor(place: RunPlace, machine?: Machine): TextPair | undefined {
    if (place.mode === 'local') return here.why ?? runHostReasonText(hostReason('local'));
    if (!place.machineId) {
      return localOnly
        ? (localOnlyHarnessText(harness, localExec) ?? texts.localOnly)
        : runHostReasonText(hostReason('cloud'));
    }
    const needs = { harness, localExec, localDeviceId, isOfflineOk: localOnly, replicas };
    return (
      machineBlockText(machine, policies.get(place.machineId), needs) ??
      runHostReasonText(hostReason(place.machineId))
    );
  }
  function pick(place: RunPlace): void {
    const host = hostOf(place);
    if (host !== hostOf(cur)) onPickHost(host);
  }

  const name = runLocationLabel(cur, machines, formatPair(texts.localNamed, { name: here.name }));
  const trouble = troubleOf(device);
  const label = t(trouble ? joinTexts([name, trouble]) : name);
  return (
    <>
      <PlaceButton
        ref={button}
        icon={runPlaceIcon(cur, machines)}
        label={label}
        name={t(texts.named, { label })}
        onClick={() => setIsOpen(!isOpen)}
      />
      {isOpen && (
        <RunEnvMenu
          onLog={links.onLog}
          onManage={hasDevices ? links.onManage : undefined}
          anchor={button}
          onClose={() => setIsOpen(false)}
          cur={cur}
          machines={machines}
          policies={policies}
          cloudDetail={cloudDetailText(machines.find(isCloudVm), cloudReady)}
          localTitle={here.isOffered ? here.name : undefined}
          localDetail={here.detail}
          reasonFor={reasonFor}
          detailFor={(machine, detail) => {
            const reason = troubleOf(machine);
            return reason ? joinTexts([reason, detail]) : detail;
          }}
          thisDevice={thisDevice}
          isPinned={({ device_id }) => localDeviceId !== undefined && device_id === localDeviceId}
          onPick={pick}
        />
      )}
    </>
  );
}

function hostOf(place: RunPlace): string {
  return place.mode === 'local' ? 'local' : (place.machineId ?? 'cloud');
}

/** This computer as a place for whole tasks. */
function useLocalChoice(isEnabled: boolean, harness: string) {
  const { localRun, helper } = useAppServices().platform;
  const { canRunLocal } = useCaps();
  const isOffered = isEnabled && canRunLocal && localRun?.setRunLocationChoice !== undefined;
  const choice = useSyncExternalStore(
    localRun?.onRunLocationChoiceChanged ?? neverChanges,
    () => localRun?.runLocationChoice() ?? 'cloud',
  );
  useEffect(() => {
    if (!isOffered && choice === 'local') localRun?.setRunLocationChoice?.('cloud');
  }, [isOffered, choice, localRun]);

  const { detect, error } = useHarnessDetect(isOffered ? helper : undefined);
  const { why, item } = localRunAvailability(detect, harness, error);
  const version = item?.version;
  return {
    isOffered,
    isChosen: isOffered && choice === 'local',
    why,
    name: harnessDisplayName(item?.kind ?? harness),
    detail:
      item && (version ? joinTexts([texts.thisComputer, plain(version)]) : texts.thisComputer),
  };
}

const neverChanges = () => () => {};
