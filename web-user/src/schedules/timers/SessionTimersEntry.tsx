import { enabledTimers } from '@qd/core/domain/timers/sessionTimers.ts';
import { sessionTimerPanelTexts as texts } from '@qd/core/domain/timers/sessionTimerTexts.ts';
import { useEffect, useRef, useState, type RefObject } from 'react';
import { useT } from '#kit/text/useT.ts';
import { classNames, Icon, Popover, useLatest } from '#kit/ui/index.ts';
import { focusSoon } from './focusSoon.ts';
import { SessionTimersPopover } from './SessionTimersPopover.tsx';
import './timers.css';
import { useSessionTimers } from './useSessionTimers.ts';

export interface SessionTimersEntryProps {
  sessionId: string;
  /** Kept by the page, whose menu opens the timers too. */
  open: boolean;
  setOpen: (open: boolean) => void;
  /** Gets the focus back where there is no badge: a chat without timers has none. */
  fallbackFocus: RefObject<HTMLElement | null>;
}

/** How many timers of a chat are on, and what there is to know and do about them. */
export function SessionTimersEntry(props: SessionTimersEntryProps) {
  const { sessionId, open, setOpen, fallbackFocus } = props;
  const t = useT();
  const timers = useSessionTimers(sessionId);
  const items = timers.list.data ?? [];
  const onCount = enabledTimers(items).length;
  const { badge, place, anchor } = useAnchor();
  useCloseBelowDialog(open, () => setOpen(false));

  function close(): void {
    setOpen(false);
    focusSoon(() => badge.current ?? fallbackFocus.current);
  }

  if (items.length === 0 && !open) return null;
  return (
    <span ref={place} className="timers">
      {items.length > 0 && (
        <button
          ref={badge}
          type="button"
          className={classNames('timers-badge', onCount > 0 && 'is-on')}
          aria-label={onCount > 0 ? t(texts.entryCount, { n: onCount }) : t(texts.title)}
          aria-haspopup="dialog"
          aria-expanded={open}
          aria-pressed={open}
          data-tip={t(texts.title)}
          onClick={() => (open ? close() : setOpen(true))}
        >
          <Icon name="sched" size={14} />
          {onCount > 0 && onCount}
        </button>
      )}
      {/* The keyboard of a phone makes the window smaller, and the timers stay all the same. */}
      <Popover
        open={open}
        onClose={close}
        anchor={anchor}
        label={t(texts.title)}
        isFree
        className="timers-pop"
      >
        <SessionTimersPopover timers={timers} onClose={close} />
      </Popover>
    </span>
  );
}

/** What the timers hang from: the badge and, before the first and after the last one, its place. */
function useAnchor() {
  const badge = useRef<HTMLButtonElement>(null);
  const place = useRef<HTMLSpanElement>(null);
  const [anchor] = useState<RefObject<HTMLElement | null>>(() => ({
    get current() {
      return badge.current ?? place.current;
    },
  }));
  return { badge, place, anchor };
}

/** Below a dialog nobody can use the timers. */
function useCloseBelowDialog(open: boolean, close: () => void): void {
  const latest = useLatest(close);
  useEffect(() => {
    if (!open) return undefined;
    function look({ target }: FocusEvent): void {
      if (target instanceof Element && target.closest('dialog:modal')) latest.current();
    }
    document.addEventListener('focusin', look);
    return () => document.removeEventListener('focusin', look);
  }, [open, latest]);
}
