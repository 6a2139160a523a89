import { useContext, useState, type ReactNode, type RefObject } from 'react';
import { commonWords } from '../../text/commonWords.ts';
import { useT } from '../../text/useT.ts';
import { Button } from '../Button.tsx';
import { Status } from '../Status.tsx';
import { DialogFormContext, useFormExit } from './DialogForm.ts';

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
  const form = useContext(DialogFormContext);
  const exit = useFormExit(form);
  /** The user finds again what they have written before. */
  const [isFound] = useState(form?.isChanged);
  return (
    <>
      <Status as="span" className="sp sheet-unsaved">
        {isFound && form?.isChanged && t(commonWords.unsaved)}
      </Status>
      <Button
        ref={cancelRef}
        disabled={isBusy ?? exit.isHeld}
        onClick={() => {
          exit.discard();
          onCancel();
        }}
      >
        {cancelText ?? t(commonWords.cancel)}
      </Button>
      {children}
    </>
  );
}
