import { selectDrawer, selectDrawerLayout, type DrawerTab } from '@qd/core/stores/drawer.ts';
import { useEffect, useId, useRef, type ReactNode } from 'react';
import { useAppServices } from '../AppServicesProvider.tsx';
import { useStore } from '../useStore.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, Icon } from '#kit/ui/index.ts';
import './drawer.css';
import { tabFace, useTabDefs, type DrawerTabFace } from './drawerFaces.tsx';
import { DrawerPanes } from './DrawerPanes.tsx';
import { drawerPanelTexts } from './drawerPanelTexts.ts';
import { DrawerTabBar } from './DrawerTabBar.tsx';
import { activeDrawerTab } from './drawerTabs.ts';
import { useOpenItems, type ArrangeDrawerMenu, type DrawerMenuItem } from './NewTabMenu.tsx';

export interface DrawerPanelProps {
  /** The session, or another key under which a drawer is kept. */
  sessionId: string;
  menu?: ArrangeDrawerMenu;
  /** What an empty drawer offers, in place of the usual kinds of tabs. */
  launch?: readonly DrawerMenuItem[];
  face?: (tab: DrawerTab) => DrawerTabFace | undefined;
  /** Tabs with the same key share one pane; by default each has its own. */
  paneKey?: (tab: DrawerTab) => string;
  /** Runs before the tab closes. */
  onCloseTab?: (tab: DrawerTab) => void;
  /** Puts the tabs elsewhere, such as into the title bar. */
  renderTabBar?: (bar: ReactNode) => ReactNode;
}

/** The tabs of one right drawer and what they show. */
export function DrawerPanel(props: DrawerPanelProps) {
  return <Panel key={props.sessionId} {...props} />;
}

function Panel({
  sessionId,
  menu,
  launch,
  face,
  paneKey = ({ id }) => id,
  onCloseTab,
  renderTabBar = (bar) => bar,
}: DrawerPanelProps) {
  const baseId = useId();
  const store = useAppServices().stores.drawer;
  const drawer = useStore(store, selectDrawer(sessionId));
  const { maximized = false } = useStore(store, selectDrawerLayout);
  const defs = useTabDefs();
  useLeaveFullScreen(drawer.open, () => store.setLayoutMaximized(false));

  function closeTab(tabId: string): void {
    const tab = selectDrawer(sessionId)(store.getState()).tabs.find(({ id }) => id === tabId);
    if (!tab) return;
    onCloseTab?.(tab);
    store.closeTab(sessionId, tabId);
  }

  const isFullScreen = maximized && drawer.open;
  return (
    <>
      {renderTabBar(
        <DrawerTabBar
          tabs={drawer.tabs}
          activeTabId={drawer.activeTabId}
          faceOf={(tab) =>
            tabFace(
              tab,
              defs.find(({ type }) => type === tab.type),
              face?.(tab),
            )
          }
          baseId={baseId}
          onActivate={(tabId) => store.setActiveTab(sessionId, tabId)}
          onClose={closeTab}
          newTab={{ sessionId, arrange: menu }}
          fullScreen={{
            isOn: isFullScreen,
            disabled: !drawer.open,
            onToggle: () => store.setLayoutMaximized(!maximized),
          }}
        />,
      )}
      <div className="dw-bd">
        <DrawerPanes
          sessionId={sessionId}
          drawer={drawer}
          defs={defs}
          paneKey={paneKey}
          baseId={baseId}
        />
        {drawer.open && !activeDrawerTab(drawer) && (
          <EmptyDrawer sessionId={sessionId} launch={launch} />
        )}
      </div>
    </>
  );
}

const LAUNCHED_TYPES = ['changes', 'files', 'preview', 'computer'];

function EmptyDrawer({ sessionId, launch }: Pick<DrawerPanelProps, 'sessionId' | 'launch'>) {
  const t = useT();
  const items = useOpenItems(sessionId);
  const offered =
    launch ?? LAUNCHED_TYPES.flatMap((type) => items.find(({ key }) => key === type) ?? []);
  return (
    <div className="dw-empty empty">
      <Icon name="sidebar" size={22} />
      <b>{t(drawerPanelTexts.emptyTitle)}</b>
      <p>{t(drawerPanelTexts.emptyHint)}</p>
      <div className="dw-launch">
        {offered.map(({ key, label, icon, disabled, onSelect }) => (
          <Button key={key} disabled={disabled} onClick={onSelect}>
            {icon}
            {label}
          </Button>
        ))}
      </div>
    </div>
  );
}

/** All drawers share one layout, so one that closes gives the page its room back for the next. */
function useLeaveFullScreen(isOpen: boolean, leave: () => void): void {
  const wasOpen = useRef(isOpen);
  useEffect(() => {
    if (wasOpen.current && !isOpen) leave();
    wasOpen.current = isOpen;
  });
}
