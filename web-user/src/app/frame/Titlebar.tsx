/*
 * Draws the title bar of the desktop window and hands out its empty places. `useTitlebarSlots`
 * keeps the slot elements in state: the frame passes the setters down as refs, and once the
 * elements are mounted it shares them by context, so that pages can render into them. Back and
 * forward go through the router, and features add entries through the `titlebar.trailing` slot.
 */
import type { WindowState } from '@qd/core/ipc/records.ts';
import { useState, type CSSProperties, type ReactNode, type RefCallback } from 'react';
import { useNavigate } from 'react-router';
import { SlotEntry, useSlots } from '../slots/index.ts';
import { useT } from '#kit/text/useT.ts';
import { Icon, IconButton } from '#kit/ui/index.ts';
import { frameTexts } from './frameTexts.ts';
import type { TitlebarSlots } from './titlebarSlots.tsx';
import { useHistoryNav } from './useHistoryNav.ts';

/** Between the window's own buttons and the first of ours. */
const AFTER_TRAFFIC_LIGHTS_PX = 22;
const WITHOUT_TRAFFIC_LIGHTS_PX = 10;

export interface TitlebarProps {
  windowState: WindowState | null;
  slotRefs: Record<keyof TitlebarSlots, RefCallback<HTMLElement>>;
  /** What stands beside back and forward. */
  children: ReactNode;
}

/** The row at the top of the desktop window. Pages and the right drawer fill most of it. */
export function Titlebar({ windowState, slotRefs, children }: TitlebarProps) {
  return (
    <header className="qd-tb">
      <div className="qd-tb-l" style={leftRoom(windowState)}>
        <HistoryButtons />
        {children}
      </div>
      <div className="qd-tb-page" ref={slotRefs.page} />
      <TrailingSlots />
      <div className="qd-tb-dw" ref={slotRefs.drawer} />
      <div className="qd-tb-end" ref={slotRefs.end} />
    </header>
  );
}

/** The slots of a title bar, and what catches their elements. */
export function useTitlebarSlots(): [TitlebarSlots, TitlebarProps['slotRefs']] {
  // State rather than a ref, because the frame has to render again once the element exists; until
  // then the slot is null.
  const [page, setPage] = useState<HTMLElement | null>(null);
  const [drawer, setDrawer] = useState<HTMLElement | null>(null);
  const [end, setEnd] = useState<HTMLElement | null>(null);
  // The setters stay the same from render to render. A new function here would make React call the
  // old one with null and the new one with the element each time, and so set state again.
  return [
    { page, drawer, end },
    { page: setPage, drawer: setDrawer, end: setEnd },
  ];
}

/**
 * Room for the window's own buttons. With x 12 and width 54 it is 12 + 54 + 22 = 88px, and without
 * buttons 10px. While the state isn't known yet, the property stays unset and the style sheet
 * decides.
 */
function leftRoom(state: WindowState | null): CSSProperties | undefined {
  if (!state) return undefined;
  const { trafficLights } = state;
  const px = trafficLights
    ? trafficLights.x + trafficLights.width + AFTER_TRAFFIC_LIGHTS_PX
    : WITHOUT_TRAFFIC_LIGHTS_PX;
  // The cast is needed because `CSSProperties` doesn't know custom properties.
  return { '--w-before-nav': `${px}px` } as CSSProperties;
}

function HistoryButtons() {
  const t = useT();
  const navigate = useNavigate();
  const { canBack, canForward } = useHistoryNav();
  return (
    <>
      <IconButton
        className="qd-tb-nav"
        label={t(frameTexts.back)}
        icon={<Icon name="arrow-left" size={17} />}
        disabled={!canBack}
        onClick={() => void navigate(-1)}
      />
      <IconButton
        className="qd-tb-nav"
        label={t(frameTexts.forward)}
        icon={<Icon name="arrow-right" size={17} />}
        disabled={!canForward}
        onClick={() => void navigate(1)}
      />
    </>
  );
}

/** What features add to the title bar. */
function TrailingSlots() {
  return useSlots('titlebar.trailing').map((entry) => (
    <div key={entry.id} className="qd-tb-slot">
      <SlotEntry entry={entry} props={NOTHING} />
    </div>
  ));
}

/**
 * One object for all entries, so their `props` keep the same identity between renders. It may
 * stand below its use, since it is read on rendering.
 */
const NOTHING = {};
