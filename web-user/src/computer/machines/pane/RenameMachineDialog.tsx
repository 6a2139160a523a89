import type { Machine } from '@qd/contracts/machine.ts';
import { useId, useState, type FormEvent } from 'react';
import { uiErrorText } from '#app/services/errorText.ts';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, Dialog, Field, Input, useToast } from '#kit/ui/index.ts';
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
  const formId = useId();
  const { call } = useSettingsEnv();
  const [typed, setTyped] = useState(machine.name);
  const [error, setError] = useState<unknown>();
  const [isSaving, setIsSaving] = useState(false);
  const problem = machineNameProblem(typed);
  const message = problem ? t(problem) : error !== undefined && uiErrorText(error);

  async function save(event: FormEvent): Promise<void> {
    event.preventDefault();
    const name = typed.trim();
    if (problem || isSaving) return;
    if (name === machine.name) {
      onClose();
      return;
    }
    setError(undefined);
    setIsSaving(true);
    try {
      const renamed = await call<Partial<Machine>>('machine.RenameMachine', {
        machine_id: machine.machine_id,
        name,
      });
      toast(t(texts.renamed, { name: renamed.name ?? name }));
      onClose();
      void onRenamed();
    } catch (failure) {
      setError(failure);
      setIsSaving(false);
    }
  }

  const close = () => {
    if (!isSaving) onClose();
  };
  return (
    <Dialog
      title={t(texts.renameTitle)}
      width={480}
      closable
      onClose={close}
      footer={
        <>
          <span className="sp" />
          <Button disabled={isSaving} onClick={close}>
            {t(commonWords.cancel)}
          </Button>
          <Button
            type="submit"
            form={formId}
            variant="primary"
            busy={isSaving}
            disabled={Boolean(problem)}
          >
            {t(commonWords.save)}
          </Button>
        </>
      }
    >
      <form id={formId} onSubmit={(event) => void save(event)}>
        <Field label={t(commonWords.name)} hint={t(texts.nameHint)} error={message}>
          <Input
            value={typed}
            readOnly={isSaving}
            onFocus={({ target }) => target.select()}
            onChange={({ target }) => {
              setTyped(target.value);
              setError(undefined);
            }}
          />
        </Field>
      </form>
    </Dialog>
  );
}
