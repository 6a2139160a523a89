import {
  useId,
  useLayoutEffect,
  useRef,
  useState,
  type KeyboardEvent,
  type ReactNode,
  type RefObject,
} from 'react';
import { createPortal } from 'react-dom';
import { classNames } from '../classNames.ts';
import { useLatest } from '../useLatest.ts';
import './Menu.css';
import { menuItemsOf, SELECT_EVENT } from './menuItems.ts';
import { placePopover, type Align, type Side } from './placement.ts';
import { showInTopLayer } from './topLayer.ts';
import { useDismiss } from './useDismiss.ts';
import { useGlideHighlight } from './useGlideHighlight.ts';

export interface MenuProps {
  open: boolean;
  onClose: () => void;
  /** The trigger. It gets the focus back, and is told whether its menu is open. */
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

/** A menu beside its trigger or at the pointer. It is drawn only while it is open. */
export function Menu({ open, ...props }: MenuProps) {
  return open ? <OpenMenu {...props} /> : null;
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
  autoFocus = false,
  inside = [],
  header,
  className,
  children,
}: Omit<MenuProps, 'open'>) {
  const id = useId();
  const menu = useRef<HTMLDivElement>(null);
  const [container] = useState(() => anchor.current?.closest('dialog[open]') ?? document.body);
  const latest = useLatest({ onClose, place });

  useDismiss(true, onClose, [menu, anchor, ...inside], { focusBack: anchor });
  useGlideHighlight(menu);

  function place(): void {
    const box = menu.current;
    const edges = at
      ? { left: at.x, right: at.x, top: at.y, bottom: at.y }
      : anchor.current?.getBoundingClientRect();
    if (!box || !edges) return;
    box.style.maxHeight = '';
    if (sameWidth && !at) box.style.width = `${edges.right - edges.left}px`;

    const height = box.scrollHeight + box.offsetHeight - box.clientHeight;
    const placement = placePopover(
      edges,
      { width: box.offsetWidth, height },
      { width: innerWidth, height: innerHeight },
      side,
      align,
      gap,
    );
    Object.assign(box.style, {
      left: `${placement.left}px`,
      top: `${placement.top}px`,
      maxHeight: placement.maxHeight === undefined ? '' : `${placement.maxHeight}px`,
    });
    box.dataset.side = placement.side;
  }

  useLayoutEffect(() => {
    const box = menu.current;
    if (!box) return undefined;
    showInTopLayer(box);
    latest.current.place();
    // What the menu shows may still grow or shrink. Placed within the observer's own turn, it could
    // call the observer again.
    const observer = new ResizeObserver(() => requestAnimationFrame(() => latest.current.place()));
    observer.observe(box);

    const close = () => latest.current.onClose();
    window.addEventListener('resize', close);
    return () => {
      observer.disconnect();
      window.removeEventListener('resize', close);
    };
  }, [latest]);

  useLayoutEffect(() => {
    const trigger = anchor.current;
    const box = menu.current;
    if (!box) return undefined;

    function enterByKey(event: globalThis.KeyboardEvent): void {
      const items = menuItemsOf(box);
      const item = event.key === 'ArrowDown' ? items[0] : items.at(-1);
      if (!item || !['ArrowDown', 'ArrowUp'].includes(event.key)) return;
      event.preventDefault();
      item.focus();
    }
    function closeBySelect(): void {
      trigger?.focus({ preventScroll: true });
      latest.current.onClose();
    }

    trigger?.setAttribute('aria-expanded', 'true');
    trigger?.setAttribute('aria-controls', id);
    trigger?.addEventListener('keydown', enterByKey);
    box.addEventListener(SELECT_EVENT, closeBySelect);
    return () => {
      trigger?.setAttribute('aria-expanded', 'false');
      trigger?.removeAttribute('aria-controls');
      trigger?.removeEventListener('keydown', enterByKey);
      box.removeEventListener(SELECT_EVENT, closeBySelect);
    };
  }, [anchor, id, latest]);

  useLayoutEffect(() => {
    if (autoFocus) menuItemsOf(menu.current)[0]?.focus({ preventScroll: true });
  }, [autoFocus]);

  function moveByKey(event: KeyboardEvent): void {
    // A control in the header may have used the key already.
    if (event.defaultPrevented || event.nativeEvent.isComposing) return;
    if (event.key === 'Tab') {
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
    <div
      ref={menu}
      className={classNames('qd-menu', className)}
      data-state="open"
      data-align={align}
      onKeyDown={moveByKey}
      {...(header ? undefined : listProps)}
    >
      <span className="qd-gl" aria-hidden />
      {header ? (
        <>
          {header}
          <div {...listProps}>{children}</div>
        </>
      ) : (
        children
      )}
    </div>,
    container,
  );
}

function itemByKey(key: string, items: readonly HTMLElement[]): HTMLElement | undefined {
  const current = items.findIndex((item) => item === document.activeElement);
  switch (key) {
    case 'ArrowDown':
      return items[(current + 1) % items.length];
    case 'ArrowUp':
      return items.at(current === -1 ? -1 : current - 1);
    case 'Home':
      return items[0];
    case 'End':
      return items.at(-1);
    default:
      return undefined;
  }
}
