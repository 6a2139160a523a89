/*
 * Draws the app's frame twice, once with a system title bar and once without, each around a page
 * with a right drawer. Each window builds an app of its own, with separate stores, command bus and
 * registries, so the two drawers don't affect each other although they use the same session id.
 * The app is put together from just the parts that the frame and the drawer read, then passed down
 * through the platform and app providers.
 */
import { registerDrawerCommands } from '@qd/core/commands/drawer.ts';
import { createCommandBus } from '@qd/core/commands/index.ts';
import type { Platform } from '@qd/core/platform/platform.ts';
import { createRegistries } from '@qd/core/registry/index.ts';
import { createStores } from '@qd/core/stores/index.ts';
import { useEffect, useRef, useState, type ReactNode } from 'react';
import { MemoryRouter } from 'react-router';
import type { AppServices } from '#app/appServices.ts';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { AppFrame } from '#app/frame/index.ts';
import { definePlatform } from '#app/platform/definePlatform.ts';
import { PlatformProvider } from '#app/platform/PlatformProvider.tsx';
import { rightPanelTexts } from '#app/sessions/index.ts';
import { PageHeader, ShellContextProvider, type ShellValue } from '#app/shell/index.ts';
import { useT } from '#kit/text/useT.ts';
import { IconButton } from '#kit/ui/index.ts';
import {
  registerDrawerTab,
  SessionPageDrawer,
  useSessionDrawer,
  type DrawerSubagents,
} from '#panel/session-drawer/index.ts';

const SESSION = 'gallery';
/**
 * Position and size of the window buttons, reported as part of the window state in both drawings.
 */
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
  // Kept in state because a new app on each render would lose what the stores hold and make the
  // effect below run again.
  const [app] = useState(() => createApp(hasSystemTitlebar));
  // What registerDrawerCommands returns becomes the effect's cleanup, so the commands are bound as
  // long as the window is mounted. `caps` is a function, so the capabilities are read when they
  // are needed, not when the commands are registered.
  useEffect(() => registerDrawerCommands({ ...app, caps: () => app.platform.caps }), [app]);
  return (
    <div style={{ gridColumn: '1 / -1', height: 'var(--h-drawing)', boxShadow: 'var(--sh-1)' }}>
      <PlatformProvider platform={app.platform}>
        <AppServicesProvider value={app}>
          <MemoryRouter>
            <AppFrame
              sidebar={null}
              nav={[
                { id: 'home', to: '/', icon: 'cloud', label: t(rightPanelTexts.cloudServer) },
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

/**
 * MemoryRouter above keeps the route in memory, so the links of the frame leave the address of the
 * gallery alone.
 */
function PageWithDrawer() {
  const t = useT();
  // The drawer gets the element that holds both the page and itself, so the ref belongs on the
  // outer box and not on the page.
  const host = useRef<HTMLDivElement>(null);
  return (
    <div ref={host} style={{ display: 'flex', flex: 1, minWidth: 0 }}>
      <div className="page-main">
        <PageHeader actions={<IconButton icon="more" label={t(rightPanelTexts.chatActions)} />}>
          harbor-web
        </PageHeader>
      </div>
      <SessionPageDrawer
        sess={{ session_id: SESSION, state: 'idle' }}
        drawer={useSessionDrawer(SESSION, true)}
        hostRef={host}
        projectName="harbor-web"
        refreshKey={0}
        agents={NO_AGENTS}
        serverOpen={{ takeover: false, n: 0 }}
        ask={{ run: () => undefined }}
        sideChatOk
        onClosePreview={() => undefined}
      />
    </div>
  );
}

/**
 * The drawer requires this interface even when a session has no subagents. The list is empty, so
 * nothing is rendered for them.
 */
const NO_AGENTS: DrawerSubagents = {
  face: (label) => ({ label }),
  render: () => null,
  items: () => [],
};

/** As much of a shell as the header of a page asks for. */
const shell = { openDrawer: () => undefined } as Partial<ShellValue> as ShellValue;

/** As much of an app as the frame and the drawer ask for. */
function createApp(hasSystemTitlebar: boolean): AppServices {
  const registries = createRegistries<ReactNode>();
  // A tab's type has to be registered before the drawer can render it. The content is just the
  // tab's id, which tells the tabs apart without loading real panels.
  for (const type of ['changes', 'files', 'preview', 'computer'] as const) {
    registerDrawerTab({ registries }, type, ({ tabId }) => <p className="dw-na">{tabId}</p>);
  }
  const app: Partial<AppServices> = {
    platform: galleryPlatform(hasSystemTitlebar),
    bus: createCommandBus(),
    stores: createStores(),
    registries,
  };
  // The cast hides from the compiler that this is a partial app. A component that reads another
  // field gets undefined at run time, so add the field above first.
  return app as AppServices;
}

/**
 * Starts from the usual platform and replaces two things, the title bar capability and the window
 * port. `caps` is copied rather than changed, so the platform from definePlatform keeps its own
 * values.
 */
function galleryPlatform(hasSystemTitlebar: boolean): Platform {
  const platform = definePlatform();
  const state = {
    focused: true,
    maximized: false,
    fullscreen: false,
    trafficLights: TRAFFIC_LIGHTS,
  };
  // The state never changes, so subscribing does nothing and hands back an unsubscribe function
  // that does nothing either.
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
