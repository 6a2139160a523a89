import type { ReactNode } from 'react';
import { useT } from '#kit/text/useT.ts';
import { Button, Dialog, DialogActions, DialogPoints, type IconName } from '#kit/ui/index.ts';
import type { FullAccessDialogProps } from './FullAccessRiskDialog.tsx';
import { fullAccessIntroTexts as texts } from './permissionTexts.ts';

const POINTS = [
  { icon: 'terminal', text: texts.commands },
  { icon: 'folder', text: texts.files },
  { icon: 'key', text: texts.secrets },
  { icon: 'hand', text: texts.switchBack },
] as const satisfies { icon: IconName; text: object }[];

export interface FullAccessIntroDialogProps extends FullAccessDialogProps {
  /** What else the user agrees to with it. */
  more?: ReactNode;
}

/** Tells a user once that new tasks have full access, before the first one starts with it. */
export function FullAccessIntroDialog({ onCancel, onConfirm, more }: FullAccessIntroDialogProps) {
  const t = useT();
  return (
    <Dialog
      title={t(texts.title)}
      desc={t(texts.desc)}
      onClose={onCancel}
      footer={
        <DialogActions onCancel={onCancel}>
          <Button variant="primary" onClick={onConfirm}>
            {t(texts.start)}
          </Button>
        </DialogActions>
      }
    >
      <DialogPoints points={POINTS.map(({ icon, text }) => ({ icon, text: t(text) }))} />
      {more}
    </Dialog>
  );
}
