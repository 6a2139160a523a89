import { createContext, useContext, type ReactNode } from 'react';

const LabelContext = createContext('');

export interface DialogTitleScopeProps {
  /** What the dialogs inside are about, such as the session of a pane. */
  label: string;
  children: ReactNode;
}

/** Says in the title of every dialog inside what it is about, where several things are in view. */
export function DialogTitleScope({ label, children }: DialogTitleScopeProps) {
  return <LabelContext value={label}>{children}</LabelContext>;
}

/** Words titles as the nearest `DialogTitleScope` does. */
export function useScopedTitle(): (title: string) => string {
  const label = useContext(LabelContext);
  return (title) => scopedTitle(title, label);
}

function scopedTitle(title: string, label: string): string {
  return label ? `「${label}」：${title}` : title;
}
