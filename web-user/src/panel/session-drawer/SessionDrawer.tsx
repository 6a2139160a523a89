/*
 * Lays out the drawer beside a page: the resizable edge, the tab panel, the button that shows or
 * hides it, and a notice about requests in the page behind it. Whether it is open comes from the
 * `drawer` handle, while width and full screen come from the layout in the drawer store. From
 * these it works out whether the page is covered, and that one value steers the Escape key, the
 * page's inertness and the notice. Dragging the edge writes back to the same layout, which renders
 * the drawer anew.
 */
import type { TextPair } from '@qd/core/text.ts';
import { hasLocalPending } from '@qd/core/stores/approvals.ts';
import { selectDrawer, selectDrawerLayout } from '@qd/core/stores/drawer.ts';
import { useEffect, useRef, type RefObject } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import {
  DEFAULT_DRAWER_WIDTH,
  DrawerPanel,
  hasHiddenTabs,
  useDrawerResize,
  type DrawerPanelProps,
  type DragZone,
} from '#app/drawer/index.ts';
import { hasTitlebar, inertProps, TitlebarPortal } from '#app/frame/index.ts';
import { HiddenRequest } from '#app/requests/index.ts';
import { rightPanelTexts } from '#app/sessions/index.ts';
import { useShortcut, useShortcutLabel } from '#app/shortcuts/index.ts';
import { useStore } from '#app/useStore.ts';
import { useT } from '#kit/text/useT.ts';
import {
  classNames,
  closeByEscape,
  Icon,
  IconButton,
  useLatest,
  useWideLayout,
} from '#kit/ui/index.ts';
import { useCoveredPage } from './useCoveredPage.ts';
import type { DrawerHandle } from './useSessionDrawer.ts';

const snapTip: TextPair = { zh: '松开即全屏', en: 'Release for full screen' };

/**
 * `sessionId` and `renderTabBar` are left out because `SessionDrawer` sets them itself, from the
 * handle's key and from where the tab bar has to stand.
 */
export interface SessionDrawerProps extends Omit<DrawerPanelProps, 'sessionId' | 'renderTabBar'> {
  drawer: DrawerHandle;
  /** The element that page and drawer share. Its child with the class `page-main` is the page. */
  hostRef: RefObject<HTMLElement | null>;
  /** Follows a drag of the drawer's edge; null when it is over. */
  onDrag?: (drag: { width: number; zone: DragZone } | null) => void;
}

/** The drawer at the right of a page, with its button and its edge. */
export function SessionDrawer({ drawer, hostRef, onDrag, ...panel }: SessionDrawerProps) {
  const t = useT();
  const store = useAppServices().stores.drawer;
  const { width = DEFAULT_DRAWER_WIDTH, maximized = false } = useStore(store, selectDrawerLayout);
  const { open } = drawer.state;
  // The flag in the layout can stay true while the drawer is closed, so it counts only together
  // with `open`. Otherwise a closed drawer would make the page inert.
  const isFullScreen = maximized && open;
  const isNarrow = !useWideLayout();
  const isCovering = open && (isFullScreen || isNarrow);
  // In a narrow layout an open drawer covers the page whether maximized or not, so only hiding it
  // brings the page back. In a wide one it is enough to leave full screen, and the drawer stays
  // open beside the page.
  const uncover = useLatest(() => (isNarrow ? drawer.hide() : store.setLayoutMaximized(false)));
  // Escape is bound only while the page is covered. The handler reads `uncover.current` when the
  // key is pressed, so a change between narrow and wide needs no new binding.
  useEffect(
    () => (isCovering ? closeByEscape(() => uncover.current()) : undefined),
    [isCovering, uncover],
  );

  const { handleRef, mirrorRef, ...handlers } = useDrawerResize(hostRef, {
    open,
    width,
    maximized: isFullScreen,
    // The drag goes on from the width that the drawer had before.
    onDragStart: () => store.setLayoutMaximized(false),
    onDragMove: onDrag,
    // The dragged width is stored in both cases. A release in the full-screen zone then sets the
    // flag as well, so there is still a width to return to after full screen.
    onCommit(dragged) {
      store.setLayoutWidth(dragged.width);
      if (dragged.maximize) store.setLayoutMaximized(true, dragged.width);
    },
    onReset: () => store.setLayoutWidth(DEFAULT_DRAWER_WIDTH),
  });

  // With a title bar the tabs are rendered outside this element. `mirrorRef` is therefore passed
  // as a second part of the drawer; without it, focus on a tab up there would not count as focus
  // in the drawer.
  const asideRef = useRef<HTMLElement>(null);
  useCoveredPage({
    hostRef,
    drawerRefs: [asideRef, mirrorRef],
    isOpen: open,
    isCovering,
  });

  // In the title bar the tab bar is not inside the `aside`, whose inertness can't reach it, so its
  // wrapper gets `inertProps` of its own.
  const inTitlebar = hasTitlebar();
  return (
    <>
      <aside
        ref={asideRef}
        className="dw"
        aria-label={t(rightPanelTexts.rightPanel)}
        {...inertProps(!open)}
      >
        <div
          ref={handleRef}
          className="dw-handle"
          role="separator"
          aria-orientation="vertical"
          aria-label={t(rightPanelTexts.resizeTip)}
          tabIndex={0}
          {...handlers}
        />
        <span className="dw-tip" aria-hidden>
          {t(snapTip)}
        </span>
        <DrawerPanel
          {...panel}
          sessionId={drawer.key}
          renderTabBar={(bar) =>
            inTitlebar ? (
              <TitlebarPortal to="drawer">
                <div ref={mirrorRef} {...inertProps(!open)}>
                  {bar}
                </div>
              </TitlebarPortal>
            ) : (
              bar
            )
          }
        />
        {isCovering && <CoveredRequest sessionId={drawer.key} onShow={() => uncover.current()} />}
      </aside>
      <DrawerToggle drawer={drawer} />
    </>
  );
}

/** Tells of what the agent asks in the chat that the drawer hides. */
function CoveredRequest({ sessionId, onShow }: { sessionId: string; onShow: () => void }) {
  // Mounted only while the page is covered. Either sign is enough: the session's state is
  // `waiting`, or this client has counted a pending request for it.
  const { sessions, approvals } = useAppServices().stores;
  const isWaiting = useStore(sessions, ({ byId }) => byId.get(sessionId)?.state === 'waiting');
  const isAskingHere = useStore(approvals, hasLocalPending(sessionId));
  return (isWaiting || isAskingHere) && <HiddenRequest onShow={onShow} />;
}

function DrawerToggle({ drawer: { key, state } }: Pick<SessionDrawerProps, 'drawer'>) {
  const t = useT();
  const withKeys = useShortcutLabel();
  const store = useAppServices().stores.drawer;
  const inTitlebar = hasTitlebar();
  // Reads the store at the moment of the call, not the rendered `state`, so two quick presses
  // before a render open and close again.
  const toggle = () => store.setOpen(key, !selectDrawer(key)(store.getState()).open);
  useShortcut('rightPanel', { run: toggle });

  const label = t(state.open ? rightPanelTexts.hidePanel : rightPanelTexts.showPanel);
  return (
    <TitlebarPortal to="end">
      <IconButton
        className={inTitlebar ? 'dw-tg-tb' : 'dw-tg'}
        icon={
          <>
            <Icon name="sidebar" size={16} className="dw-tg-i" />
            <i className={classNames('dw-bdg', hasHiddenTabs(state) && 'on')} />
          </>
        }
        label={label}
        data-tip={withKeys(label, 'rightPanel')}
        aria-expanded={state.open}
        onClick={toggle}
      />
    </TitlebarPortal>
  );
}
