import { registerDrawerCommands } from '@qd/core/commands/drawer.ts';
import { createCommandBus } from '@qd/core/commands/index.ts';
import type { Platform } from '@qd/core/platform/platform.ts';
import { createRegistries } from '@qd/core/registry/index.ts';
import { createStores } from '@qd/core/stores/index.ts';
import { selectDrawer, selectDrawerLayout } from '@qd/core/stores/drawer.ts';
import { useEffect, useRef, useState, type ReactNode, type RefObject } from 'react';
import { MemoryRouter } from 'react-router';
import type { AppServices } from '#app/appServices.ts';
import { AppServicesProvider, useAppServices } from '#app/AppServicesProvider.tsx';
import { useStore } from '#app/useStore.ts';
import {
  DEFAULT_DRAWER_WIDTH,
  DrawerPanel,
  hasHiddenTabs,
  useDrawerResize,
} from '#app/drawer/index.ts';
import { AppFrame, hasTitlebar, inertProps, TitlebarPortal } from '#app/frame/index.ts';
import { definePlatform } from '#app/platform/definePlatform.ts';
import { PlatformProvider } from '#app/platform/PlatformProvider.tsx';
import { rightPanelTexts } from '#app/sessions/index.ts';
import { PageHeader, ShellContextProvider, type ShellValue } from '#app/shell/index.ts';
import { translate } from '#kit/text/language.ts';
import { useT } from '#kit/text/useT.ts';
import { classNames, Icon, IconButton } from '#kit/ui/index.ts';

const SESSION = 'gallery';
const TRAFFIC_LIGHTS = { x: 19, y: 16, width: 52, height: 14 };

/** The frame of the desktop window and that of a browser, each with a right drawer. */
export default function Frame() {
  return (
    <>
      <FrameInWindow hasSystemTitlebar />
      <FrameInWindow hasSystemTitlebar={false} />
    </>
  );
}

function FrameInWindow({ hasSystemTitlebar }: { hasSystemTitlebar: boolean }) {
  const t = useT();
  const [app] = useState(() => createApp(hasSystemTitlebar));
  useEffect(() => registerDrawerCommands({ ...app, caps: () => app.platform.caps }), [app]);
  return (
    <div style={{ gridColumn: '1 / -1', height: 'var(--h-drawing)', boxShadow: 'var(--sh-1)' }}>
      <PlatformProvider platform={app.platform}>
        <AppServicesProvider value={app}>
          <MemoryRouter>
            <AppFrame
              sidebar={null}
              nav={[
                { id: 'home', to: '/', icon: 'cloud', label: t(rightPanelTexts.computer) },
                { id: 'files', to: '/files', icon: 'folders', label: t(rightPanelTexts.files) },
              ]}
              account={null}
            >
              <ShellContextProvider value={shell}>
                <PageWithDrawer />
              </ShellContextProvider>
            </AppFrame>
          </MemoryRouter>
        </AppServicesProvider>
      </PlatformProvider>
    </div>
  );
}

function PageWithDrawer() {
  const t = useT();
  const store = useAppServices().stores.drawer;
  const drawer = useStore(store, selectDrawer(SESSION));
  const { open } = drawer;
  const inTitlebar = hasTitlebar();
  const { width = DEFAULT_DRAWER_WIDTH, maximized = false } = useStore(store, selectDrawerLayout);
  const host = useRef<HTMLDivElement>(null);
  return (
    <div ref={host} style={{ position: 'relative', display: 'flex', flex: 1, minWidth: 0 }}>
      <div className="page-main">
        <PageHeader actions={<IconButton icon="more" label={t(rightPanelTexts.chatActions)} />}>
          harbor-web
        </PageHeader>
      </div>
      <Drawer host={host} open={open} width={width} maximized={maximized} />
      <TitlebarPortal to="end">
        <IconButton
          className={inTitlebar ? undefined : 'dw-tg'}
          style={inTitlebar ? { position: 'relative' } : undefined}
          icon={
            <>
              <Icon name="sidebar" style={{ scale: '-1 1' }} />
              <i className={classNames('dw-bdg', hasHiddenTabs(drawer) && 'on')} />
            </>
          }
          label={t(open ? rightPanelTexts.hidePanel : rightPanelTexts.showPanel)}
          aria-expanded={open}
          onClick={() => store.setOpen(SESSION, !open)}
        />
      </TitlebarPortal>
    </div>
  );
}

interface DrawerProps {
  host: RefObject<HTMLElement | null>;
  open: boolean;
  width: number;
  maximized: boolean;
}

function Drawer({ host, open, width, maximized }: DrawerProps) {
  const t = useT();
  const store = useAppServices().stores.drawer;
  const inTitlebar = hasTitlebar();
  const { handleRef, mirrorRef, ...handlers } = useDrawerResize(host, {
    open,
    width,
    maximized,
    onDragStart: () => store.setLayoutMaximized(false),
    onCommit: (dragged) => {
      store.setLayoutWidth(dragged.width);
      if (dragged.maximize) store.setLayoutMaximized(true, dragged.width);
    },
    onReset: () => store.setLayoutWidth(DEFAULT_DRAWER_WIDTH),
  });
  return (
    <aside className="dw" aria-label={t(rightPanelTexts.rightPanel)} {...inertProps(!open)}>
      <div
        ref={handleRef}
        className="dw-handle"
        role="separator"
        aria-orientation="vertical"
        aria-label={t(rightPanelTexts.resizeTip)}
        tabIndex={0}
        {...handlers}
      />
      <DrawerPanel
        sessionId={SESSION}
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
    </aside>
  );
}

/** As much of a shell as the header of a page asks for. */
const shell = { openDrawer: () => undefined } as Partial<ShellValue> as ShellValue;

/** As much of an app as the frame and the drawer ask for. */
function createApp(hasSystemTitlebar: boolean): AppServices {
  const registries = createRegistries<ReactNode>();
  const tabs = [
    { type: 'changes', icon: 'diff', text: rightPanelTexts.changes },
    { type: 'files', icon: 'folder', text: rightPanelTexts.files },
    { type: 'preview', icon: 'globe', text: rightPanelTexts.browser, multiple: true },
    { type: 'computer', icon: 'computer', text: rightPanelTexts.computer },
  ];
  for (const { text, ...tab } of tabs) {
    registries.drawerTabs.register({
      ...tab,
      id: tab.type,
      get label() {
        return translate(text);
      },
      view: ({ tabId }) => <p className="dw-na">{tabId}</p>,
    });
  }
  const app: Partial<AppServices> = {
    platform: galleryPlatform(hasSystemTitlebar),
    bus: createCommandBus(),
    stores: createStores(),
    registries,
  };
  return app as AppServices;
}

function galleryPlatform(hasSystemTitlebar: boolean): Platform {
  const platform = definePlatform();
  const state = {
    focused: true,
    maximized: false,
    fullscreen: false,
    trafficLights: TRAFFIC_LIGHTS,
  };
  const port: Partial<Platform['window']> = {
    getState: async () => state,
    onStateChanged: () => () => undefined,
  };
  return {
    ...platform,
    caps: { ...platform.caps, hasSystemTitlebar },
    window: port as Platform['window'],
  };
}
