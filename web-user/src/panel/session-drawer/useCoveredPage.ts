import { useEffect, useLayoutEffect, useRef, type RefObject } from 'react';
import { goOnAt, useLatest } from '#kit/ui/index.ts';

export interface CoveredPageOptions {
  /** Has the page as a child. */
  hostRef: RefObject<HTMLElement | null>;
  /** The parts of the drawer. */
  drawerRefs: readonly RefObject<HTMLElement | null>[];
  isOpen: boolean;
  /** The drawer hides the page. */
  isCovering: boolean;
}

/** Where the focus goes back to when nothing better is known. */
const COMPOSER = 'textarea[data-kb="composer"]';
const CURRENT_TAB = '[role="tab"][aria-selected="true"]';

/**
 * Keeps pointer, keys and readers out of a page that the drawer covers. The focus goes over to the
 * drawer, and comes back with the view of the page, unless the user has gone on to something else.
 */
export function useCoveredPage(options: CoveredPageOptions): void {
  const { hostRef, drawerRefs, isOpen, isCovering } = options;
  const focusInDrawerRef = useFocusWithin(drawerRefs);
  const inertPage = useRef<HTMLElement>(null);
  const lastFocus = useRef<HTMLElement>(null);
  const before = useRef({ isOpen: false, isCovering: false });

  // After each render, since a new route may have brought another page.
  useLayoutEffect(() => {
    const page = hostRef.current?.querySelector<HTMLElement>(':scope > .page-main') ?? null;
    const active = document.activeElement;
    const hasCovered = isCovering && !before.current.isCovering;
    if (hasCovered && active instanceof HTMLElement) {
      lastFocus.current = page?.contains(active) ? active : null;
    }

    const covered = isCovering ? page : null;
    if (inertPage.current !== covered) inertPage.current?.removeAttribute('inert');
    covered?.setAttribute('inert', '');
    inertPage.current = covered;
    if (hasCovered && lastFocus.current) {
      const tabs = drawerRefs.map(({ current }) =>
        current?.querySelector<HTMLElement>(CURRENT_TAB),
      );
      tabs.find(Boolean)?.focus({ preventScroll: true });
    }

    const hasUncovered = before.current.isCovering && !isCovering;
    const hasClosed = before.current.isOpen && !isOpen;
    before.current = { isOpen, isCovering };
    if (!hasUncovered && !hasClosed) return;

    const isInert = Boolean(active?.closest('[inert]'));
    const isLost = !active || active === document.body || isInert;
    if (isLost && (lastFocus.current || isInert || focusInDrawerRef.current)) {
      const isThere = lastFocus.current && page?.contains(lastFocus.current);
      const target = isThere ? lastFocus.current : page?.querySelector<HTMLElement>(COMPOSER);
      goOnAt(target);
    }
    // A drawer that stays open may still have the focus, and lose it later.
    if (isOpen) return;
    lastFocus.current = null;
    focusInDrawerRef.current = false;
  });

  useLayoutEffect(
    () => () => {
      inertPage.current?.removeAttribute('inert');
      inertPage.current = null;
    },
    [],
  );
}

/** Whether the focus was last inside one of the elements, also after that has gone. */
function useFocusWithin(refs: readonly RefObject<HTMLElement | null>[]): RefObject<boolean> {
  const isWithin = useRef(false);
  const latestRefs = useLatest(refs);
  useEffect(() => {
    const follow = ({ target }: FocusEvent) => {
      isWithin.current = latestRefs.current.some((ref) => ref.current?.contains(target as Node));
    };
    document.addEventListener('focusin', follow, true);
    return () => document.removeEventListener('focusin', follow, true);
  }, [latestRefs]);
  return isWithin;
}
