import { useEffect, useMemo, type RefObject } from 'react';
import { useLatest } from '#kit/ui/index.ts';
import type { DrawerHandle } from '#panel/session-drawer/index.ts';
import { focusDraft, sideChatDraftKey } from '../../composer/index.ts';

export interface SideChatSide {
  isOpen: boolean;
  open: () => void;
  close: () => void;
  toggle: () => void;
}

export interface SideChatSideOptions {
  sessionId: string;
  /** The side chat floats over its session there, and in one pane at a time. */
  isPane: boolean;
  drawer: DrawerHandle;
  /** Of the page's header. Takes the focus when the side chat closes. */
  menuButton: RefObject<HTMLElement | null>;
}

/** Carries the id of the session whose pane opens its side chat. */
const FLOAT_EVENT = 'qd:side-chat-float';

/** The side chat of a session's page. The focus goes there with the user. */
export function useSideChatSide(options: SideChatSideOptions): SideChatSide {
  const { sessionId, isPane, drawer, menuButton } = options;
  const { setSide } = drawer;
  const isOpen = drawer.side === 'side';
  const latestOpen = useLatest(isOpen);

  useEffect(() => {
    if (!isPane) return undefined;
    function giveWay(event: Event): void {
      if (latestOpen.current && (event as CustomEvent<string>).detail !== sessionId) setSide(null);
    }
    window.addEventListener(FLOAT_EVENT, giveWay);
    return () => window.removeEventListener(FLOAT_EVENT, giveWay);
  }, [isPane, sessionId, setSide, latestOpen]);

  return useMemo(() => {
    function open(): void {
      if (isPane) window.dispatchEvent(new CustomEvent(FLOAT_EVENT, { detail: sessionId }));
      setSide('side');
      // One that was only out of sight. A new one takes the focus by itself, once it can.
      requestAnimationFrame(() => focusDraft(sideChatDraftKey(sessionId)));
    }
    function close(): void {
      setSide(null);
      requestAnimationFrame(() => menuButton.current?.focus());
    }
    return { isOpen, open, close, toggle: isOpen ? close : open };
  }, [isPane, isOpen, sessionId, setSide, menuButton]);
}
