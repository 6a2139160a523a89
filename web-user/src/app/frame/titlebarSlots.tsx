import { createContext, use, type ReactNode } from 'react';
import { createPortal } from 'react-dom';

/** The places of the title bar that pages fill. Each is null until it is drawn. */
export interface TitlebarSlots {
  /** The page's title and actions. */
  page: HTMLElement | null;
  /** The tabs of the right drawer, above it. */
  drawer: HTMLElement | null;
  end: HTMLElement | null;
}

/** Null where the window has no title bar of the page's own. */
export const TitlebarContext = createContext<TitlebarSlots | null>(null);

/** Whether `TitlebarPortal` has somewhere to go. To be called while rendering, as a hook. */
export function hasTitlebar(): boolean {
  return use(TitlebarContext) !== null;
}

export interface TitlebarPortalProps {
  to?: keyof TitlebarSlots;
  /** Draws in place all the same, as the panes of a split view do. */
  inline?: boolean;
  children: ReactNode;
}

/** Draws its children in the title bar, and in place where there is none. */
export function TitlebarPortal({ to = 'page', inline = false, children }: TitlebarPortalProps) {
  const slots = use(TitlebarContext);
  if (inline || !slots) return children;
  const slot = slots[to];
  return slot && createPortal(children, slot);
}
