import { createContext, use, type ReactNode } from 'react';

const OwnerContext = createContext<string | undefined>(undefined);

export interface ButtonsOfProps {
  /** Of the element that names the row, or says what is asked. */
  id: string;
  children: ReactNode;
}

/** Where the same button stands in every row, each one inside says by ear whose it is. */
export function ButtonsOf({ id, children }: ButtonsOfProps) {
  return <OwnerContext value={id}>{children}</OwnerContext>;
}

/** For the `aria-describedby` of a button. */
export function useButtonOwner(): string | undefined {
  return use(OwnerContext);
}
