import type { PermissionMode } from '@qd/contracts/config.ts';
import type { TextPair } from '@qd/core/text.ts';
import { useState } from 'react';
import type { AppServices } from '#app/appServices.ts';
import { askInDialog } from '#app/askInDialog.tsx';
import { useT } from '#kit/text/useT.ts';
import { Button, Dialog, DialogActions, RadioChoices } from '#kit/ui/index.ts';
import { handoffTexts as texts } from './handoffTexts.ts';

const LOCAL_PERMISSION_OPTIONS = [
  {
    value: 'ask',
    title: { zh: '请求批准', en: 'Ask for approval' },
    desc: {
      zh: '修改环境外的文件或联网前，总是先问你',
      en: 'Always ask before editing files outside the environment or going online',
    },
  },
  {
    value: 'auto',
    title: { zh: '替我批准', en: 'Approve for me' },
    desc: {
      zh: '只在检测到可能不安全的操作时询问',
      en: 'Only ask when an action looks unsafe',
    },
  },
  {
    value: 'full',
    title: { zh: '完全访问', en: 'Full access' },
    desc: {
      zh: '在这台电脑上不受限制地联网和访问所有文件',
      en: 'Unrestricted network and file access on this computer',
    },
  },
] as const satisfies readonly { value: PermissionMode; title: TextPair; desc: TextPair }[];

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
        options={LOCAL_PERMISSION_OPTIONS.map(({ value, title, desc }) => ({
          value,
          title: t(title),
          desc: t(desc),
        }))}
        onChange={setMode}
      />
    </Dialog>
  );
}
