import { serviceNow } from '@qd/browser/serviceClock.ts';
import type { Machine } from '@qd/contracts/machine.ts';
import type { TextPair } from '@qd/core/text.ts';
import { useEffect, useRef, useState, type ReactNode } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { uiErrorText } from '#app/services/errorText.ts';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { useT } from '#kit/text/useT.ts';
import {
  Banner,
  Button,
  errorMessage,
  Icon,
  IconButton,
  PageTitle,
  SettingsRow,
  SettingsSection,
  useConfirmDialog,
} from '#kit/ui/index.ts';
import { isCloudVm } from '../machineRules.ts';
import { machineDisplayName } from '../placeTexts.ts';
import { AccessSection } from './AccessSection.tsx';
import { EnvSection } from './EnvSection.tsx';
import { machineKindIcon, machineSummaryText } from './machineFacts.ts';
import { MachineStatus } from './MachineRow.tsx';
import { paneTexts as texts } from './paneTexts.ts';
import { PermissionsSection } from './PermissionsSection.tsx';
import type { FullPolicy } from './policyRules.ts';
import { RenameMachineDialog } from './RenameMachineDialog.tsx';
import { useMachinePolicy, type PolicyNotice, type SavePolicy } from './useMachinePolicy.ts';

export interface MachineDetailProps {
  machine: Machine;
  /** Tasks can work on devices. */
  exec: boolean;
  isCurrent: boolean;
  /** It is the machine on which this app runs. */
  canEdit: boolean;
  onBack: () => void;
  onChanged: () => Promise<void>;
}

export interface PolicySectionProps {
  machineId: string;
  policy: FullPolicy;
  isEditable: boolean;
  isCloud: boolean;
  notice: PolicyNotice | undefined;
  save: SavePolicy;
}

/** One machine: what it may do, what it did, and its end. */
export function MachineDetail(props: MachineDetailProps) {
  const { machine, exec, isCurrent, canEdit, onBack, onChanged } = props;
  const t = useT();
  const [nowMs] = useState(serviceNow);
  const [isRenaming, setIsRenaming] = useState(false);
  const { loadError, ...policy } = useMachinePolicy(machine, canEdit);
  const isCloud = isCloudVm(machine);
  const isRevoked = machine.status === 'revoked';
  const canRemove = ['desktop', 'server'].includes(machine.kind) && !isRevoked;
  const back = useRef<HTMLButtonElement>(null);
  // The row that led here is gone.
  useEffect(() => back.current?.focus({ preventScroll: true }), []);

  return (
    <>
      <div className="mc-bk">
        <Button ref={back} variant="ghost" size="sm" onClick={onBack}>
          <Icon name="arrow-left" size={14} />
          {t(texts.all)}
        </Button>
      </div>
      <PageTitle
        title={t(machineDisplayName(machine))}
        info={
          !isCloud &&
          !isRevoked && (
            <IconButton icon="edit" label={t(texts.rename)} onClick={() => setIsRenaming(true)} />
          )
        }
        desc={
          <span className="mc-l">
            <Icon name={machineKindIcon(machine)} />
            {t(machineSummaryText(machine))}
            <MachineStatus machine={machine} nowMs={nowMs} />
          </span>
        }
      />
      {exec && !isCloud && !canEdit && (
        <p className="mc-note">{t(isCurrent ? texts.editHere : texts.editThere)}</p>
      )}
      {loadError !== undefined && (
        <Banner tone="danger">{t(texts.policyFailed, { err: errorMessage(loadError) })}</Banner>
      )}
      <AccessSection {...policy} isCloud={isCloud} />
      {!isCloud && (
        <>
          <PermissionsSection {...policy} isCloud={isCloud} />
          <EnvSection {...policy} isCloud={isCloud} />
        </>
      )}
      {exec && <LogSection machine={machine} />}
      <PluginsSection machine={machine} />
      {canRemove && (
        <RemovalSection
          machine={machine}
          isCurrent={isCurrent}
          onRemoved={onBack}
          reload={onChanged}
        />
      )}
      {isRenaming && (
        <RenameMachineDialog
          machine={machine}
          onClose={() => setIsRenaming(false)}
          onRenamed={onChanged}
        />
      )}
    </>
  );
}

function Section({ title, children }: { title: TextPair; children: ReactNode }) {
  return (
    <>
      <SettingsSection title={useT()(title)} />
      <div className="sgroup">{children}</div>
    </>
  );
}

function LogSection({ machine }: { machine: Machine }) {
  const t = useT();
  const { bus } = useAppServices();
  const { workspace_id: workspaceId } = useSettingsEnv().me.workspace;
  const [error, setError] = useState<unknown>();

  async function open(): Promise<void> {
    setError(undefined);
    const target = { machineId: machine.machine_id, workspaceId };
    await bus.call('localrun.openExecLog', target).catch(setError);
  }
  return (
    <Section title={texts.log}>
      <SettingsRow title={t(texts.viewLog)}>
        {error !== undefined && (
          <small className="mc-said bad" role="alert">
            {uiErrorText(error)}
          </small>
        )}
        <Button
          variant="plain"
          size="sm"
          disabled={!bus.has('localrun.openExecLog')}
          onClick={open}
        >
          {t(texts.openLog)}
        </Button>
      </SettingsRow>
    </Section>
  );
}

function PluginsSection({ machine }: { machine: Machine }) {
  const t = useT();
  const { bus } = useAppServices();

  function open(): void {
    bus.call('settings.open', { paneId: 'library', anchor: machine.machine_id }).catch(() => {
      // The user is still where they were, and can try again.
    });
  }
  return (
    <Section title={texts.plugins}>
      <SettingsRow title={t(texts.managePlugins)} sub={t(texts.pluginsDesc)}>
        <Button variant="plain" size="sm" onClick={open}>
          {t(texts.openPlugins)}
        </Button>
      </SettingsRow>
    </Section>
  );
}

interface RemovalSectionProps extends Pick<MachineDetailProps, 'machine' | 'isCurrent'> {
  onRemoved: () => void;
  reload: () => Promise<void>;
}

function RemovalSection({ machine, isCurrent, onRemoved, reload }: RemovalSectionProps) {
  const t = useT();
  const { call } = useSettingsEnv();
  const confirm = useConfirmDialog(uiErrorText);

  function ask(): void {
    confirm.open({
      title: t(texts.removeTitle, { name: machine.name }),
      desc: t(texts.removeWarning),
      confirmText: t(texts.remove),
      danger: true,
      async onConfirm() {
        await call('machine.RevokeMachine', { machine_id: machine.machine_id });
        await reload();
        onRemoved();
      },
    });
  }
  return (
    <Section title={texts.device}>
      <SettingsRow
        title={t(texts.remove)}
        sub={t(isCurrent ? texts.removeCurrent : texts.removeDesc)}
      >
        <Button variant="danger" size="sm" disabled={isCurrent} onClick={ask}>
          {t(texts.remove)}
        </Button>
      </SettingsRow>
      {confirm.element}
    </Section>
  );
}
