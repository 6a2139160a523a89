import type { Machine, MachinePolicy } from '@qd/contracts/machine.ts';
import type { TextPair } from '@qd/core/text.ts';
import type { RefObject } from 'react';
import { useT } from '#kit/text/useT.ts';
import {
  Badge,
  Icon,
  Menu,
  MenuItem,
  MenuSection,
  MenuSeparator,
  type IconName,
} from '#kit/ui/index.ts';
import { foldDuplicateMachines, isCloudVm } from '../machines/machineRules.ts';
import { machineDetailText, placeTexts as texts } from '../machines/placeTexts.ts';
import { runPlaceIcon, sameRunLocation, type RunPlace } from '../machines/runPlaces.ts';
import './runPlaces.css';

export interface RunEnvMenuProps {
  anchor: RefObject<HTMLElement | null>;
  onClose: () => void;
  cur: RunPlace;
  machines: readonly Machine[];
  /** By machine. */
  policies: ReadonlyMap<string, MachinePolicy>;
  cloudDetail?: TextPair;
  /** Without one, this computer itself isn't offered. */
  localTitle?: string;
  localDetail?: TextPair;
  /** Why a place can't be chosen. */
  reasonFor: (place: RunPlace, machine?: Machine) => TextPair | undefined;
  detailFor?: (machine: Machine, detail: TextPair) => TextPair;
  /** What is to run, such as a project. */
  context?: string;
  /** Reasons that hold for several places. They aren't repeated there. */
  notes?: readonly TextPair[];
  thisDevice: string | null;
  /** Devices that show although another one has taken their name. */
  isPinned?: (machine: Machine) => boolean;
  onPick: (place: RunPlace) => void;
  onLog?: () => void;
  onManage?: () => void;
}

/** Where a task can run: the cloud server, the user's devices, and this computer itself. */
export function RunEnvMenu(props: RunEnvMenuProps) {
  const { cur, machines, policies, cloudDetail, notes = [], detailFor, thisDevice } = props;
  const t = useT();
  const cloud = machines.find(isCloudVm);
  const devices = foldDuplicateMachines(
    machines.filter((machine) => !isCloudVm(machine)),
    (machine) =>
      (thisDevice !== null && machine.device_id === thisDevice) ||
      props.isPinned?.(machine) === true ||
      sameRunLocation(cur, placeOf(machine), machines),
  );

  function choice(place: RunPlace, machine?: Machine): Pick<PlaceItemProps, 'checked' | 'reason'> {
    const checked = sameRunLocation(cur, place, machines);
    // What is chosen can always be chosen again, whatever has become of it.
    return { checked, reason: checked ? undefined : props.reasonFor(place, machine) };
  }
  function lineOf(reason: TextPair | undefined, detail: TextPair | undefined): string {
    const isNoted = reason && notes.some((note) => t(note) === t(reason));
    const line = reason && !isNoted ? reason : detail;
    return line ? t(line) : '';
  }
  function item(place: RunPlace, title: string, detail?: TextPair, machine?: Machine) {
    const { checked, reason } = choice(place, machine);
    return {
      icon: runPlaceIcon(place, machines),
      title,
      line: lineOf(reason, detail),
      checked,
      reason,
      onPick: () => props.onPick(place),
    };
  }

  return (
    <Menu
      open
      anchor={props.anchor}
      onClose={props.onClose}
      label={t(texts.title)}
      className="run-places"
    >
      <MenuSection head>{t(texts.title)}</MenuSection>
      {props.context && (
        <div className="run-cx" role="presentation">
          <Icon name="folder" size={14} />
          <span className="cut">{props.context}</span>
        </div>
      )}
      {notes.map((note) => (
        <p key={note.en} className="run-note">
          {t(texts.note, { n: t(note) })}
        </p>
      ))}
      <PlaceItem
        {...item(
          { mode: 'cloud' },
          t(texts.cloudServer),
          cloudDetail ?? (cloud && machineDetailText(cloud)),
          cloud,
        )}
      />
      {devices.length > 0 && (
        <>
          <MenuSeparator />
          <MenuSection>{t(texts.onDevice)}</MenuSection>
          {devices.map((machine) => {
            const detail = machineDetailText(machine, policies.get(machine.machine_id));
            const shown = detailFor?.(machine, detail) ?? detail;
            return (
              <PlaceItem
                key={machine.machine_id}
                {...item(placeOf(machine), machine.name, shown, machine)}
                tag={
                  thisDevice !== null && machine.device_id === thisDevice
                    ? t(texts.thisDevice)
                    : undefined
                }
              />
            );
          })}
        </>
      )}
      {props.localTitle !== undefined && (
        <>
          <MenuSeparator />
          <MenuSection>{t(texts.runLocally)}</MenuSection>
          <PlaceItem {...item({ mode: 'local' }, props.localTitle, props.localDetail)} />
        </>
      )}
      {(props.onLog ?? props.onManage) && <MenuSeparator />}
      {props.onLog && (
        <MenuItem icon={<Icon name="terminal" />} onSelect={props.onLog}>
          {t(texts.log)}
        </MenuItem>
      )}
      {props.onManage && (
        <MenuItem icon={<Icon name="settings" />} onSelect={props.onManage}>
          {t(texts.manage)}
        </MenuItem>
      )}
    </Menu>
  );
}

const placeOf = ({ machine_id }: Machine): RunPlace => ({ mode: 'cloud', machineId: machine_id });

interface PlaceItemProps {
  icon: IconName;
  title: string;
  tag?: string;
  line: string;
  checked: boolean;
  reason: TextPair | undefined;
  onPick: () => void;
}

function PlaceItem({ icon, title, tag, line, checked, reason, onPick }: PlaceItemProps) {
  return (
    <MenuItem
      role="menuitemradio"
      aria-checked={checked}
      aria-disabled={reason !== undefined || undefined}
      icon={<Icon name={icon} />}
      meta={checked ? <Icon name="check" /> : undefined}
      onSelect={onPick}
    >
      {title} {tag && <Badge>{tag}</Badge>}
      {line && <small>{line}</small>}
    </MenuItem>
  );
}
