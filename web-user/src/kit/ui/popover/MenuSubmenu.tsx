/*
 * Draws an entry that opens further items, beside the menu or, in a sheet, in place below the
 * entry. Which submenu is open is a single id held by the surrounding menu and shared through
 * `MenuLevel`. The entry opens it by click, right arrow or a resting mouse; only the first two
 * move the focus inside. While it is open, `SubmenuItems` places the box, handles its keys and
 * closes it once the pointer has gone to other items.
 */
import {
  useContext,
  useEffect,
  useId,
  useLayoutEffect,
  useRef,
  useState,
  type KeyboardEvent,
  type PointerEvent,
  type ReactNode,
  type RefObject,
} from 'react';
import { isComposing } from '../../text/composing.ts';
import { classNames } from '../classNames.ts';
import { Chevron } from '../icons/Chevron.tsx';
import { useLatest } from '../useLatest.ts';
import { closeByEscape } from './escape.ts';
import { MenuItem } from './MenuItem.tsx';
import { itemByKey, menuItemsOf } from './menuItems.ts';
import { MenuLevel } from './menuLevel.ts';
import { placeSubmenu } from './placement.ts';
import { showInTopLayer } from './topLayer.ts';
import { useGlideHighlight } from './useGlideHighlight.ts';

/** How long the pointer rests on an entry before its submenu opens. */
const OPEN_MS = 120;
/** On its way to an open submenu the pointer may cross other items. */
const LEAVE_MS = 300;

export interface MenuSubmenuProps {
  icon?: ReactNode;
  label: string;
  children: ReactNode;
}

/** An item of a `Menu` that opens more of them. */
export function MenuSubmenu({ icon, label, children }: MenuSubmenuProps) {
  const id = useId();
  const { sheet, openSubmenu, setOpenSubmenu } = useContext(MenuLevel);
  // The menu holds one id for all its submenus, so opening this one closes any other at its level.
  const isOpen = openSubmenu === id;
  const entry = useRef<HTMLButtonElement>(null);
  const box = useRef<HTMLDivElement>(null);
  /** Whoever opens it on purpose goes on inside. */
  const [isEntered, setEntered] = useState(false);

  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const stopWaiting = () => clearTimeout(timer.current);
  // A timer left over after unmounting would still set the menu's open submenu.
  useEffect(() => stopWaiting, []);

  function open(isOnPurpose: boolean): void {
    stopWaiting();
    setEntered(isOnPurpose);
    setOpenSubmenu(id);
    // Has an effect only if the submenu is already open, say by hovering. Otherwise its items
    // don't exist yet, and `SubmenuItems` moves the focus when it mounts.
    if (isOnPurpose) menuItemsOf(box.current)[0]?.focus();
  }
  function close(): void {
    stopWaiting();
    // Read before the box goes away, since the focus is lost with the element that has it. If it
    // was elsewhere, as after mere hovering, it stays there.
    const hadFocus = box.current?.contains(document.activeElement);
    // On a busy page another one may have opened just now.
    setOpenSubmenu((open) => (open === id ? null : open));
    if (hadFocus) entry.current?.focus();
  }

  function rest({ pointerType }: PointerEvent): void {
    // A finger enters the entry too when it taps, and would start the timer besides its click.
    if (sheet || isOpen || pointerType !== 'mouse') return;
    timer.current = setTimeout(() => open(false), OPEN_MS);
  }

  return (
    <>
      <MenuItem
        ref={entry}
        icon={icon}
        meta={<Chevron dir="right" open={sheet && isOpen} />}
        keepOpen
        aria-haspopup="menu"
        aria-expanded={isOpen}
        aria-controls={isOpen ? id : undefined}
        onPointerEnter={rest}
        onPointerLeave={stopWaiting}
        // It may have opened under the resting pointer just before the click.
        onSelect={() => (isOpen && isEntered ? close() : open(true))}
        onKeyDown={(event) => {
          // Other keys bubble to the menu around it, which walks through its items.
          if (event.key !== 'ArrowRight') return;
          event.preventDefault();
          open(true);
        }}
      >
        {label}
      </MenuItem>
      {isOpen && (
        <SubmenuItems
          id={id}
          label={label}
          entry={entry}
          box={box}
          isEntered={isEntered}
          close={close}
        >
          {children}
        </SubmenuItems>
      )}
    </>
  );
}

interface SubmenuItemsProps {
  id: string;
  label: string;
  entry: RefObject<HTMLElement | null>;
  /**
   * Both refs belong to `MenuSubmenu`, which needs them to move the focus in and out.
   */
  box: RefObject<HTMLDivElement | null>;
  isEntered: boolean;
  close: () => void;
  children: ReactNode;
}

function SubmenuItems({ id, label, entry, box, isEntered, close, children }: SubmenuItemsProps) {
  const { sheet } = useContext(MenuLevel);
  // `close` is a new function with each render. Through the ref the listeners below can stay and
  // still call the current one.
  const latestClose = useLatest(close);
  useGlideHighlight(box);

  useLayoutEffect(() => closeByEscape(() => latestClose.current()), [latestClose]);

  // In a layout effect, so that the box is in its place before the browser paints. It has to
  // follow when the menu scrolls, because its entry moves and the box in the top layer doesn't. In
  // a sheet it is part of the flow and needs none of this.
  useLayoutEffect(() => {
    const submenu = box.current;
    const parent = entry.current?.closest<HTMLElement>('.qd-menu');
    if (sheet || !submenu || !parent) return undefined;
    const place = () => placeBeside(submenu, entry.current);
    showInTopLayer(submenu);
    place();
    parent.addEventListener('scroll', place);
    return () => parent.removeEventListener('scroll', place);
  }, [sheet, box, entry]);

  // Effects run in the order in which they are declared, so the box is already placed when the
  // focus goes into it.
  useLayoutEffect(() => {
    if (isEntered) menuItemsOf(box.current)[0]?.focus();
    // oxlint-disable-next-line react/exhaustive-deps -- later the entry moves the focus itself
  }, []);

  useLayoutEffect(() => {
    // Searched from the entry, because the box has the class `qd-menu` itself when it isn't in a
    // sheet.
    const parent = entry.current?.closest<HTMLElement>('.qd-menu');
    if (sheet || !parent) return undefined;
    let timer: ReturnType<typeof setTimeout> | undefined;
    function closeByLeaving({ target }: Event): void {
      // Each element the pointer gets to starts the wait anew: three items crossed at 200 ms each
      // don't close the submenu, resting on one for 300 ms does. The box lies within the parent in
      // the DOM, so reaching it arrives here too and cancels the wait. Leaving for the page sends
      // nothing here and starts no wait.
      clearTimeout(timer);
      const isHere = [entry, box].some(({ current }) => current?.contains(target as Node));
      if (!isHere) timer = setTimeout(() => latestClose.current(), LEAVE_MS);
    }
    parent.addEventListener('pointerover', closeByLeaving);
    return () => {
      clearTimeout(timer);
      parent.removeEventListener('pointerover', closeByLeaving);
    };
  }, [sheet, box, entry, latestClose]);

  function moveByKey(event: KeyboardEvent): void {
    if (event.defaultPrevented || isComposing(event.nativeEvent)) return;
    const target =
      event.key === 'ArrowLeft' ? entry.current : itemByKey(event.key, menuItemsOf(box.current));
    // A key without a target bubbles on unmarked, and the outer menu may use it.
    if (!target) return;
    // The menu around it takes no key that has been used here.
    event.preventDefault();
    // The focus is inside at this point, so `close` hands it to the entry.
    if (event.key === 'ArrowLeft') close();
    else target.focus();
  }

  return (
    <div
      ref={box}
      id={id}
      role="menu"
      aria-label={label}
      className={classNames(sheet ? 'qd-menu-in' : 'qd-menu')}
      onKeyDown={moveByKey}
    >
      <span className="qd-gl" aria-hidden />
      {children}
    </div>
  );
}

function placeBeside(submenu: HTMLElement, entry: HTMLElement | null): void {
  if (!entry) return;
  // The entry is measured within the window, like the sizes it is compared with. `offsetWidth` and
  // `offsetHeight` ignore transforms, so a box that is still growing counts with its full size.
  const { left, top } = placeSubmenu(
    entry.getBoundingClientRect(),
    { width: submenu.offsetWidth, height: submenu.offsetHeight },
    { width: innerWidth, height: innerHeight },
  );
  Object.assign(submenu.style, { left: `${left}px`, top: `${top}px` });
}
