import type { Machine } from '@qd/contracts/machine.ts';
import { useT } from '#kit/text/useT.ts';
import { Badge, classNames, Icon } from '#kit/ui/index.ts';
import { machineDisplayName, placeTexts } from '../placeTexts.ts';
import { machineKindIcon, machineStatusText, machineSummaryText } from './machineFacts.ts';

export interface MachineRowProps {
  machine: Machine;
  nowMs: number;
  isThisDevice?: boolean;
  /** Something that the machine above it was before. */
  isOlder?: boolean;
  onOpen: () => void;
}

/** A machine in the list. The whole row opens it. */
export function MachineRow({ machine, nowMs, isThisDevice, isOlder, onOpen }: MachineRowProps) {
  const t = useT();
  return (
    <li className={classNames('srow mc-m', isOlder && 'old')}>
      <span className="ic">{!isOlder && <Icon name={machineKindIcon(machine)} />}</span>
      <span className="tx">
        <span className="ln">
          <button type="button" onClick={onOpen}>
            {t(machineDisplayName(machine))}
          </button>
          {isThisDevice && <Badge>{t(placeTexts.thisDevice)}</Badge>}
        </span>
        <small>{t(machineSummaryText(machine))}</small>
      </span>
      <MachineStatus machine={machine} nowMs={nowMs} />
      <Icon name="chev" size={14} className="cv" />
    </li>
  );
}

export function MachineStatus({ machine, nowMs }: Pick<MachineRowProps, 'machine' | 'nowMs'>) {
  const t = useT();
  return (
    <span className={classNames('mc-st', machine.status === 'online' && 'on')}>
      {t(machineStatusText(machine, nowMs))}
    </span>
  );
}
