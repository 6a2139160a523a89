import { createContext } from 'react';
import { useDelayedFlag } from '../motion/useDelayedFlag.ts';

export interface DialogForm {
  /** Something is written that isn't saved. */
  isChanged: boolean;
  isSaving: boolean;
  /** The user gives up what is written. */
  discard: () => void;
  /** Lets the user go, or asks first where something would get lost by it. */
  leave?: (go: () => void) => void;
}

/** For the buttons of the dialog. */
export const DialogFormContext = createContext<DialogForm | undefined>(undefined);

/** By then, the line may be gone for long. */
const HOLD_MS = 5_000;

/** Nobody leaves a form that is being saved, unless that takes long: it then goes on by itself. */
export function useFormExit(form: DialogForm | undefined) {
  const isSaving = form?.isSaving === true;
  const isLong = useDelayedFlag(isSaving, HOLD_MS);
  return {
    isHeld: isSaving && !isLong,
    /** What is on its way is too late to give up. */
    discard: () => {
      if (!isSaving) form?.discard();
    },
  };
}
