import type { TextPair } from '@qd/core/text.ts';
import type { ReactNode } from 'react';
import { useT } from '#kit/text/useT.ts';
import {
  ConsentButton,
  Dialog,
  DialogActions,
  DialogPoints,
  type IconName,
} from '#kit/ui/index.ts';
import type { FullAccessDialogProps } from './FullAccessRiskDialog.tsx';
import { fullAccessIntroTexts as texts } from './permissionTexts.ts';

const pointsOf = (isCloud: boolean): { icon: IconName; text: TextPair }[] => [
  { icon: 'terminal', text: texts.commands },
  { icon: 'folder', text: isCloud ? texts.files : texts.deviceFiles },
  { icon: 'key', text: isCloud ? texts.secrets : texts.deviceSecrets },
  { icon: 'hand', text: texts.switchBack },
];

export interface FullAccessIntroDialogProps extends FullAccessDialogProps {
  /** False: the first one runs on a device of the user's. */
  isCloud: boolean;
  /** What else the user agrees to with it. */
  more?: ReactNode;
}

/** Tells a user once that new tasks have full access, before the first one starts with it. */
export function FullAccessIntroDialog({
  isCloud,
  onCancel,
  onConfirm,
  more,
}: FullAccessIntroDialogProps) {
  const t = useT();
  return (
    <Dialog
      title={t(texts.title)}
      desc={t(texts.desc)}
      onClose={onCancel}
      footer={
        <DialogActions onCancel={onCancel}>
          <ConsentButton onClick={onConfirm}>{t(texts.start)}</ConsentButton>
        </DialogActions>
      }
    >
      <DialogPoints points={pointsOf(isCloud).map(({ icon, text }) => ({ icon, text: t(text) }))} />
      {more}
    </Dialog>
  );
}
