import {
  useLayoutEffect,
  useRef,
  useState,
  type KeyboardEvent,
  type ReactNode,
  type RefObject,
} from 'react';
import { createPortal } from 'react-dom';
import { isComposing } from '../../text/composing.ts';
import { classNames } from '../classNames.ts';
import { useWideLayout } from '../media.ts';
import { useLatest } from '../useLatest.ts';
import './float.css';
import './Menu.css';
import { chosenOf, itemByKey, menuItemsOf, SELECT_EVENT } from './menuItems.ts';
import { MenuLevel } from './menuLevel.ts';
import { SheetGrip, SheetScrim } from './menuSheet.tsx';
import type { Align, Side } from './placement.ts';
import { useFloatingBox } from './useFloatingBox.ts';
import { useGlideHighlight } from './useGlideHighlight.ts';

export interface MenuProps {
  open: boolean;
  onClose: () => void;
  /** The trigger. It is told whether its menu is open. */
  anchor: RefObject<HTMLElement | null>;
  label: string;
  /** Opens at a point of the window instead, for context menus. */
  at?: { x: number; y: number };
  side?: Side;
  align?: Align;
  gap?: number;
  /** As wide as the trigger. */
  sameWidth?: boolean;
  /** Puts the focus on the first item. */
  autoFocus?: boolean;
  /** More elements that may be pressed without closing the menu. */
  inside?: readonly RefObject<Element | null>[];
  /** Stands above the items and is none of them. */
  header?: ReactNode;
  className?: string;
  children: ReactNode;
}

/**
 * A menu beside its trigger or at the pointer, on a phone a sheet at the bottom of the dimmed page. It is
 * drawn only while it is open.
 */
export function Menu({ open, ...props }: MenuProps) {
  const sheet = !useWideLayout();
  // What was placed for one form is useless for the other.
  return open ? <OpenMenu key={sheet ? 'sheet' : 'menu'} {...props} sheet={sheet} /> : null;
}

function OpenMenu({
  onClose,
  anchor,
  label,
  at,
  side = 'down',
  align = 'start',
  gap = side === 'up' ? 8 : 6,
  sameWidth = false,
  sheet,
  autoFocus = false,
  inside = [],
  header,
  className,
  children,
}: Omit<MenuProps, 'open'> & { sheet: boolean }) {
  const menu = useRef<HTMLDivElement>(null);
  const scrim = useRef<HTMLDivElement>(null);
  const [openSubmenu, setOpenSubmenu] = useState<string | null>(null);
  const latestClose = useLatest(onClose);
  const { id, container, giveFocusBack } = useFloatingBox(menu, {
    onClose,
    anchor,
    inside: [scrim, ...inside],
    placement: { at, side, align, gap, sameWidth, sheet, isFree: false },
  });
  useGlideHighlight(menu);

  useLayoutEffect(() => {
    const trigger = anchor.current;
    const box = menu.current;
    if (!box) return undefined;

    function enterByKey(event: globalThis.KeyboardEvent): void {
      // Whoever goes on from here doesn't want the menu.
      if (event.key === 'Tab') latestClose.current();
      if (event.key !== 'ArrowDown' && event.key !== 'ArrowUp') return;
      const items = menuItemsOf(box);
      const item = chosenOf(items) ?? items.at(event.key === 'ArrowDown' ? 0 : -1);
      if (!item) return;
      event.preventDefault();
      item.focus();
    }
    function closeBySelect(): void {
      giveFocusBack();
      latestClose.current();
    }

    trigger?.addEventListener('keydown', enterByKey);
    box.addEventListener(SELECT_EVENT, closeBySelect);
    return () => {
      trigger?.removeEventListener('keydown', enterByKey);
      box.removeEventListener(SELECT_EVENT, closeBySelect);
    };
  }, [anchor, giveFocusBack, latestClose]);

  useLayoutEffect(() => {
    if (!autoFocus) return;
    const items = menuItemsOf(menu.current);
    (chosenOf(items) ?? items[0])?.focus({ preventScroll: true });
  }, [autoFocus]);

  function moveByKey(event: KeyboardEvent): void {
    // A control in the header may have used the key already.
    if (event.defaultPrevented || isComposing(event.nativeEvent)) return;
    if (event.key === 'Tab') {
      // The way from the items to a control in the header.
      if (
        header &&
        event.shiftKey &&
        menuItemsOf(menu.current).includes(event.target as HTMLElement)
      )
        return;
      // The browser goes on from here to what follows the trigger.
      anchor.current?.focus();
      onClose();
      return;
    }
    const items = menuItemsOf(menu.current);
    const target = itemByKey(event.key, items);
    if (!target) return;
    event.preventDefault();
    target.focus();
  }

  const listProps = { id, role: 'menu', 'aria-label': label } as const;
  return createPortal(
    <MenuLevel value={{ sheet, openSubmenu, setOpenSubmenu }}>
      {sheet && <SheetScrim ref={scrim} onClose={onClose} />}
      <div
        ref={menu}
        className={classNames('qd-menu', sheet && 'is-sheet', className)}
        data-state="open"
        data-align={align}
        onKeyDown={moveByKey}
        {...(header || sheet ? undefined : listProps)}
      >
        <span className="qd-gl" aria-hidden />
        {sheet && <SheetGrip onClose={onClose} />}
        {header}
        {header || sheet ? <div {...listProps}>{children}</div> : children}
      </div>
    </MenuLevel>,
    container,
  );
}
