/*
 * Renders the whole frame on a fake platform with real registries, and checks how the sidebar
 * toggle, the focus, the stored choice and the title bar work together. Every test goes through
 * `renderFrame`, which returns the registries so that a test can run the toggle's command without
 * a click. The base styles are imported because one test reads computed padding.
 */
import type { Platform } from '@qd/core/platform/platform.ts';
import { createRegistries } from '@qd/core/registry/index.ts';
import { createFakeStorage } from '@qd/core/testing/fakeStorage.ts';
import { act, fireEvent, render, screen } from '@testing-library/react';
import type { ReactNode } from 'react';
import { MemoryRouter } from 'react-router';
import { expect, it, vi } from 'vitest';
import type { AppServices } from '../appServices.ts';
import { AppServicesProvider } from '../AppServicesProvider.tsx';
import { PlatformProvider } from '../platform/PlatformProvider.tsx';
import { webCapsDefaults } from '../platform/webPlatform.ts';
import '#kit/ui/theme/base.css';
import { fakePlatform } from '#testing/fakePlatform.ts';
import { initI18n } from '#kit/text/language.ts';
import { AppFrame } from './AppFrame.tsx';
import { TitlebarPortal } from './titlebarSlots.tsx';

// The queries below go by English labels such as "Hide sidebar".
initI18n({ initial: 'en' });

/**
 * With this cap, and without `narrow`, the frame draws `Titlebar` and moves the toggle into it.
 */
const desktopCaps = { ...webCapsDefaults({}), hasSystemTitlebar: true };

function renderFrame(platform: Partial<Platform> = {}, children: ReactNode = null) {
  const registries = createRegistries<ReactNode>();
  render(
    <PlatformProvider platform={fakePlatform(platform)}>
      <AppServicesProvider value={{ registries } as Partial<AppServices> as AppServices}>
        <MemoryRouter>
          <AppFrame sidebar={<button>Fix login</button>} nav={[]} account={null}>
            {children}
          </AppFrame>
        </MemoryRouter>
      </AppServicesProvider>
    </PlatformProvider>,
  );
  return registries;
}

/**
 * Null while the sidebar is put away: the `aside` stays in the page but is `aria-hidden`, and role
 * queries skip that.
 */
const sidebar = () => screen.queryByRole('complementary', { name: 'Sidebar' });
const press = (name: string) => {
  const button = screen.getByRole('button', { name });
  // `fireEvent.click` moves no focus, and the frame looks at the focused element before a change
  // to decide whether the toggle takes the focus along.
  button.focus();
  fireEvent.click(button);
};

it('remembers that the sidebar was put away', async () => {
  const storage = createFakeStorage();
  renderFrame({ storage });
  press('Hide sidebar');
  expect(sidebar()).toBeNull();
  expect(await storage.get('layout', 'sidebarCollapsed')).toBe(true);
});

it('prefers what the user does to what was stored before', async () => {
  const storage = createFakeStorage();
  let answer: (stored: unknown) => void = () => undefined;
  // Holds the read back until `answer` is called, so that both clicks come before the stored
  // value.
  storage.get = () => new Promise((resolve) => (answer = resolve));
  renderFrame({ storage });
  press('Hide sidebar');
  press('Show sidebar');
  // The stored value says put away, the last click says shown. The async `act` lets the promise
  // and any render it causes finish before the check.
  await act(async () => answer(true));
  expect(sidebar()).not.toBeNull();
});

it('keeps the focus on the toggle, wherever that goes', () => {
  renderFrame();
  press('Hide sidebar');
  expect(document.activeElement).toBe(screen.getByRole('button', { name: 'Show sidebar' }));
  press('Show sidebar');
  expect(document.activeElement).toBe(screen.getByRole('button', { name: 'Hide sidebar' }));
});

it('takes the focus along from a sidebar that a key puts away', () => {
  const { commands } = renderFrame();
  // This button lies inside the sidebar, which becomes inert, so it can't keep the focus.
  screen.getByRole('button', { name: 'Fix login' }).focus();
  act(() => commands.get('shell.toggleSidebar')?.run());
  expect(document.activeElement).toBe(screen.getByRole('button', { name: 'Show sidebar' }));
});

it('offers the toggle as a command while the frame is there', () => {
  const { commands, shortcuts } = renderFrame();
  // Matching an array also fixes its length: the frame registers this one shortcut and no other.
  expect(shortcuts.list()).toMatchObject([{ keys: 'mod+\\', command: 'shell.toggleSidebar' }]);
  act(() => commands.get('shell.toggleSidebar')?.run());
  expect(sidebar()).toBeNull();
});

// On a Mac the room is 12 + 54 + 22 = 88px, whether the sidebar is open or not. Without such
// buttons `leftRoom` gives 10px in both states, so the 56px of the folded one comes from the style
// sheet.
it.each([
  {
    window: 'of a Mac',
    trafficLights: { x: 12, y: 16, width: 54, height: 14 },
    open: '88px',
    folded: '88px',
  },
  { window: 'without buttons in the page', trafficLights: null, open: '10px', folded: '56px' },
])('leaves room for the buttons of a window $window', async ({ trafficLights, open, folded }) => {
  const state = { focused: true, maximized: false, fullscreen: false, trafficLights };
  const port = { getState: async () => state, onStateChanged: () => () => {} };
  renderFrame({
    caps: desktopCaps,
    window: port as Partial<Platform['window']> as Platform['window'],
  });
  // `HistoryButtons` renders a fragment, so the parent of Back is the element that carries
  // `--w-before-nav`.
  const row = screen.getByRole('button', { name: 'Back' }).parentElement!;
  // The window's state comes by a promise, so the padding settles after the first render.
  await vi.waitFor(() => expect(getComputedStyle(row).paddingLeft).toBe(open));
  press('Hide sidebar');
  // Behind the rail.
  expect(getComputedStyle(row).paddingLeft).toBe(folded);
});

it.each([
  { where: 'in the title bar', caps: desktopCaps, role: 'banner' },
  { where: 'in place without a title bar', caps: webCapsDefaults({}), role: 'main' },
])('draws the controls of a page $where', ({ caps, role }) => {
  renderFrame({ caps }, <TitlebarPortal to="drawer">Tabs</TitlebarPortal>);
  // With a title bar the text moves through the portal into its drawer slot; without one the frame
  // provides no slots, and the text stays in `main`.
  expect(screen.getByRole(role).textContent).toBe('Tabs');
});
