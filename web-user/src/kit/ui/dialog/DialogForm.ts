import { createContext } from 'react';

/** What the user writes in a dialog. It stands elsewhere, and so outlives the dialog. */
export interface DialogForm {
  /** Something is written that isn't saved. */
  isChanged: boolean;
  /** Nobody leaves before that ends. */
  isSaving: boolean;
  /** The user gives up what is written. */
  discard: () => void;
}

/** For the buttons of the dialog. */
export const DialogFormContext = createContext<DialogForm | undefined>(undefined);
