import { PERMISSION_MODES, type PermissionMode } from '@qd/contracts/config.ts';
import { useState } from 'react';
import type { AppServices } from '#app/appServices.ts';
import { askInDialog } from '#app/askInDialog.tsx';
import { permissionModeTexts } from '#app/permissionModeTexts.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, Dialog, DialogActions, RadioChoices } from '#kit/ui/index.ts';
import { handoffTexts as texts } from './handoffTexts.ts';

/** What an agent may do on this computer by itself. Nothing when the user would rather not say. */
export async function askLocalPermission(app: AppServices): Promise<PermissionMode | null> {
  const mode = await askInDialog<PermissionMode | null>(app, (answer) => (
    <LocalPermissionDialog onAnswer={answer} />
  ));
  return mode ?? null;
}

export interface LocalPermissionDialogProps {
  /** Null: the chat stays where it is. */
  onAnswer: (mode: PermissionMode | null) => void;
}

export function LocalPermissionDialog({ onAnswer }: LocalPermissionDialogProps) {
  const t = useT();
  const [mode, setMode] = useState<PermissionMode>('ask');
  return (
    <Dialog
      title={t(texts.permissionTitle)}
      onClose={() => onAnswer(null)}
      footer={
        <DialogActions onCancel={() => onAnswer(null)}>
          <Button variant="primary" onClick={() => onAnswer(mode)}>
            {t(texts.goOnHere)}
          </Button>
        </DialogActions>
      }
    >
      <RadioChoices
        label={t(texts.permission)}
        name="local-permission"
        value={mode}
        options={PERMISSION_MODES.map((value) => {
          const { name, hint, deviceHint = hint } = permissionModeTexts[value];
          return { value, title: t(name), desc: t(deviceHint) };
        })}
        onChange={setMode}
      />
    </Dialog>
  );
}
