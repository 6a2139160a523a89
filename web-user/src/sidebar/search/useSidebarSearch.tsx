import { useMemo, useRef, useState, type ReactNode } from 'react';
import { useNavigate } from 'react-router';
import { useWideLayout } from '#kit/ui/index.ts';
import type { SearchOpener } from '../list/index.ts';
import { SidebarSearch } from './SidebarSearch.tsx';

export interface SidebarSearchHost {
  /** For the button in the sidebar. */
  opener: SearchOpener;
  open: () => void;
  /** Belongs beside the frame, which changes with the window's width. */
  element: ReactNode;
}

/** The search for chats, which a key opens also where the sidebar is out of view. */
export function useSidebarSearch(): SidebarSearchHost {
  const navigate = useNavigate();
  const isWide = useWideLayout();
  const [isOpen, setOpen] = useState(false);
  const anchor = useRef<HTMLButtonElement>(null);
  const opener = useMemo(
    () => ({ isOpen, toggle: () => setOpen((before) => !before), anchor }),
    [isOpen],
  );
  function openChat(id: string): void {
    // Whoever searches by keys writes there next. A phone would open its keyboard over the chat.
    const state = { focusComposer: isWide };
    void navigate(`/sessions/${encodeURIComponent(id)}`, { state });
  }
  return {
    opener,
    open: () => setOpen(true),
    element: isOpen && (
      <SidebarSearch anchor={anchor} onClose={() => setOpen(false)} onOpen={openChat} />
    ),
  };
}
