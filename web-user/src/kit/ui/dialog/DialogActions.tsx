import type { ReactNode, RefObject } from 'react';
import { commonWords } from '../../text/commonWords.ts';
import { useT } from '../../text/useT.ts';
import { Button } from '../Button.tsx';

export interface DialogActionsProps {
  onCancel: () => void;
  /** The work has begun, and nobody leaves before it ends. */
  isBusy?: boolean;
  /** In place of “Cancel”. */
  cancelText?: string;
  cancelRef?: RefObject<HTMLButtonElement | null>;
  /** The buttons that do what the dialog is for. */
  children: ReactNode;
}

/** The end of a dialog's footer: the way out, and the way on. */
export function DialogActions({
  onCancel,
  isBusy,
  cancelText,
  cancelRef,
  children,
}: DialogActionsProps) {
  const t = useT();
  return (
    <>
      <span className="sp" />
      <Button ref={cancelRef} disabled={isBusy} onClick={() => onCancel()}>
        {cancelText ?? t(commonWords.cancel)}
      </Button>
      {children}
    </>
  );
}
