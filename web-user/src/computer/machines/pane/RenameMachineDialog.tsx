import type { Machine } from '@qd/contracts/machine.ts';
import { NameDialog } from '#app/NameDialog.tsx';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { useT } from '#kit/text/useT.ts';
import { useToast } from '#kit/ui/index.ts';
import { machineNameProblem } from './machineFacts.ts';
import { paneTexts as texts } from './paneTexts.ts';

export interface RenameMachineDialogProps {
  machine: Machine;
  onClose: () => void;
  onRenamed: () => Promise<void>;
}

export function RenameMachineDialog({ machine, onClose, onRenamed }: RenameMachineDialogProps) {
  const t = useT();
  const toast = useToast();
  const { call } = useSettingsEnv();
  const { machine_id } = machine;

  return (
    <NameDialog
      title={t(texts.renameTitle)}
      name={machine.name}
      hint={t(texts.nameHint)}
      problemOf={(name) => {
        const problem = machineNameProblem(name);
        return problem && t(problem);
      }}
      save={async (name) => {
        const renamed = await call('machine.RenameMachine', { machine_id, name });
        toast(t(texts.renamed, { name: renamed.name ?? name }));
        void onRenamed();
      }}
      onClose={onClose}
    />
  );
}
