import type { SocketEvent } from '@qd/contracts/realtime.ts';
import type { Session } from '@qd/contracts/session.ts';
import { createListeners } from '@qd/core/listeners.ts';
import { fakeSession } from '@qd/core/testing/fixtures.ts';
import { act, fireEvent, render, screen } from '@testing-library/react';
import { useEffect } from 'react';
import { MemoryRouter, Route, useLocation, useNavigate } from 'react-router';
import { beforeEach, expect, it, vi } from 'vitest';
import { page } from 'vitest/browser';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { createAppServices } from '#app/createAppServices.ts';
import type { Feature } from '#app/feature.ts';
import { SignedInRoutes } from '../SignedInRoutes.tsx';
import { PlatformProvider } from '#app/platform/PlatformProvider.tsx';
import { preferencesFeature } from '#app/preferences/preferencesFeature.tsx';
import type { Services } from '#app/services/services.ts';
import { ServicesProvider } from '#app/services/ServicesProvider.tsx';
import { createUserEventRouter } from '#app/services/userEvents.ts';
import { shortcutsFeature } from '#app/shortcuts/shortcutsFeature.ts';
import { fakeRealtime } from '#testing/fakeRealtime.ts';
import { fakeUpdates } from '#testing/fakeUpdates.ts';
import { initI18n } from '#kit/text/language.ts';
import { useToast } from '#kit/ui/index.ts';
import { WorkspaceProvider } from '#app/workspace/index.ts';
import { PageHeader, useShellActions } from '#app/shell/index.ts';
import { ShellRoot } from './ShellRoot.tsx';

const undo = vi.fn();
const onDraw = vi.fn();

function Page() {
  const { pathname } = useLocation();
  const navigate = useNavigate();
  const toast = useToast();
  useShellActions();
  useEffect(() => onDraw());
  return (
    <>
      <PageHeader>{pathname}</PageHeader>
      {pathname === '/' && <button onClick={() => void navigate('/projects')}>All</button>}
      <input aria-label="Message" />
      <button onClick={() => toast('Archived', { action: { label: 'Undo', onClick: undo } })}>
        Archive
      </button>
    </>
  );
}

/** Has a page for new chats, for sessions, for projects and for settings. */
const pages: Feature = {
  name: 'pages',
  routes: () => [
    <Route key="index" index element={<Page />} />,
    ...['sessions/:sessionId', 'projects', 'settings/:tab?'].map((path) => (
      <Route key={path} path={path} element={<Page />} />
    )),
  ],
};
const features = [preferencesFeature, shortcutsFeature, pages];

async function openShell(path: string, sessions: Session[] = []) {
  const answers: Record<string, object> = {
    'account.GetMe': { user_id: 'u1' },
    'workspace.Get': { workspace_id: 'w1' },
    'lifecycle.GetEnvironment': { state: 'running' },
    'project.ListProjects': { projects: [{ project_id: 'p1' }] },
    'session.ListRecentSessions': { sessions },
  };
  const states = createListeners<SocketEvent>();
  const realtime = fakeRealtime({ onAnySessionState: states.add });
  const services = {
    call: async (operation: string) => answers[operation] ?? {},
    userEvents: createUserEventRouter(),
    socket: () => realtime,
  } as unknown as Services;
  const { platform, push: pushUpdate } = fakeUpdates();
  const app = createAppServices(services, platform);
  render(
    <MemoryRouter initialEntries={[path]}>
      <PlatformProvider platform={platform}>
        <ServicesProvider services={services}>
          <AppServicesProvider value={app}>
            <WorkspaceProvider>
              <ShellRoot features={features}>
                <SignedInRoutes features={features} />
              </ShellRoot>
            </WorkspaceProvider>
          </AppServicesProvider>
        </ServicesProvider>
      </PlatformProvider>
    </MemoryRouter>,
  );
  // Until the lists are there, too. They come after the page.
  await act(async () => {});
  screen.getByText(path);
  return {
    ...app.stores,
    pushUpdate,
    tell: (payload: Session) => states.emit({ type: payload.state, payload }),
  };
}

const links = () => screen.getAllByRole('link').map((link) => link.ariaLabel ?? link.textContent);
/** With its keys. */
const newChat = expect.stringMatching(/^New chat/);
const sidebar = () => screen.queryByRole('navigation', { name: 'Sidebar' });
const path = () => document.querySelector('.head-ttl')?.textContent;
const press = (code: string, keys: KeyboardEventInit = {}) =>
  fireEvent.keyDown(document.activeElement ?? document.body, { code, key: code, ...keys });

beforeEach(async () => {
  initI18n({ initial: 'en' });
  undo.mockClear();
  await page.viewport(1200, 800);
});

it('leads only to pages that exist', async () => {
  await openShell('/');
  expect(links()).toEqual(['Cloud Tasks', 'Projects', 'Settings', newChat]);
});

it('is made for narrow windows where it can’t tell how wide the page is', async () => {
  vi.stubGlobal('matchMedia', undefined);
  await openShell('/');
  expect(links()).toEqual(['Tolvenar Cloud home', newChat, 'Projects', 'Settings']);
  fireEvent.click(screen.getByRole('button', { name: 'Hide sidebar' }));
  expect(sidebar()).toBeNull();
  fireEvent.click(screen.getByRole('button', { name: 'Show sidebar' }));
  expect(sidebar()).not.toBeNull();
});

it('lays the sidebar over a narrow page until the user is done with it', async () => {
  await page.viewport(400, 800);
  await openShell('/');
  expect(sidebar()).toBeNull();
  const menu = screen.getByRole('button', { name: 'Open menu' });
  menu.focus();
  fireEvent.click(menu);
  expect(sidebar()?.contains(document.activeElement)).toBe(true);
  expect(screen.queryByRole('main')).toBeNull();
  press('Escape');
  expect(document.activeElement).toBe(menu);

  menu.blur();
  press('KeyB', { ctrlKey: true });
  fireEvent.click(screen.getByRole('link', { name: 'Projects' }));
  expect(path()).toBe('/projects');
  expect(document.activeElement).toBe(screen.getByRole('main'));
});

it('names the page in the document’s title', async () => {
  const { sessions } = await openShell('/sessions/s1', [fakeSession({ title: 'Menu prices' })]);
  expect(document.title).toBe('Menu prices · Tolvenar Cloud');
  act(() => sessions.upsertSessions([fakeSession({ title: 'Tea prices', revision: 9 })]));
  expect(document.title).toBe('Tea prices · Tolvenar Cloud');
  fireEvent.click(screen.getByRole('link', { name: 'Projects' }));
  expect(document.title).toBe('Projects · Tolvenar Cloud');
});

it('takes the focus along to the page that a button leads to', async () => {
  await openShell('/');
  const button = screen.getByRole('button', { name: 'All' });
  button.focus();
  fireEvent.click(button);
  expect(document.activeElement).toBe(screen.getByRole('main'));

  press('KeyP', { ctrlKey: true, shiftKey: true });
  press('Escape');
  expect(document.activeElement).toBe(screen.getByRole('main'));
});

it('puts the sidebar of a narrow window away for a chat’s new name', async () => {
  await page.viewport(400, 800);
  await openShell('/sessions/s1', [fakeSession()]);
  fireEvent.click(screen.getByRole('button', { name: 'Open menu' }));
  press('KeyR', { ctrlKey: true, altKey: true });
  screen.getByRole('dialog', { name: 'Rename chat' });
  expect(document.querySelector('.drawer-open')).toBeNull();
});

it('takes the keys of a chat that is too old for the lists', async () => {
  const { sessions } = await openShell('/sessions/old');
  act(() => sessions.upsertSessions([fakeSession({ session_id: 'old' })]));
  press('KeyR', { ctrlKey: true, altKey: true });
  screen.getByRole('dialog', { name: 'Rename chat' });
});

it('keeps the page with all it has when the window becomes narrow', async () => {
  await openShell('/');
  const field = screen.getByLabelText('Message');
  fireEvent.change(field, { target: { value: 'half a sentence' } });
  field.focus();
  await page.viewport(400, 800);
  await screen.findByRole('button', { name: 'Open menu' });
  await vi.waitFor(() => expect(document.querySelector('.qd-rail')).toBeNull());
  expect(screen.getByLabelText('Message')).toBe(field);
  expect(document.activeElement).toBe(field);
});

it('leaves the settings by Escape, but not while the user types', async () => {
  await openShell('/settings/general');
  screen.getByLabelText('Message').focus();
  press('Escape');
  expect(path()).toBe('/settings/general');
  screen.getByLabelText('Message').blur();
  press('Escape');
  expect(path()).toBe('/');
});

it('closes a toast before its action runs', async () => {
  await openShell('/');
  fireEvent.click(screen.getByRole('button', { name: 'Archive' }));
  const undoButton = await screen.findByRole('button', { name: 'Undo' });
  expect(document.querySelector('.toasts')?.textContent).toBe('ArchivedUndo');
  expect(document.querySelector('.toasts:popover-open'), 'dimmed by no dialog').toBeTruthy();
  fireEvent.click(undoButton);
  expect(document.querySelector('.toasts')?.textContent).toBe('');
  expect(undo).toHaveBeenCalledOnce();
});

it('offers the way back from the archive wherever the user looks', async () => {
  await openShell('/sessions/s1', [fakeSession({ last_activity_at: '2026-01-01T00:00:00Z' })]);
  const notices = () =>
    ['.sb-undo', '.toasts'].map((place) => document.querySelector(place)?.textContent);
  await act(async () => void press('KeyA', { ctrlKey: true, shiftKey: true }));
  expect([path(), ...notices()]).toEqual(['/', 'Archived “Session”Undo', undefined]);
  press('KeyB', { ctrlKey: true });
  expect(notices()).toEqual([undefined, 'Archived “Session”Undo']);
});

it('gives the focus back to where it was when the archive is undone', async () => {
  await openShell('/sessions/s1', [fakeSession({ last_activity_at: '2026-01-01T00:00:00Z' })]);
  await act(async () => void press('KeyA', { ctrlKey: true, shiftKey: true }));
  const before = screen.getByLabelText('Message');
  before.focus();
  const undoButton = screen.getByRole('button', { name: 'Undo' });
  undoButton.focus();
  fireEvent.click(undoButton);
  expect(undoButton.isConnected).toBe(false);
  expect(document.activeElement).toBe(before);
});

it('undoes the archive with the usual keys, which stay with a text that is being written', async () => {
  await openShell('/sessions/s1', [fakeSession({ last_activity_at: '2026-01-01T00:00:00Z' })]);
  await act(async () => void press('KeyA', { ctrlKey: true, shiftKey: true }));
  const undoButton = screen.getByRole('button', { name: 'Undo' });
  const keys = { key: 'z', ctrlKey: true };
  const field = screen.getByLabelText('Message');
  fireEvent.input(field, { target: { value: 'Half a sentence' } });
  fireEvent.keyDown(field, keys);
  expect(undoButton.isConnected).toBe(true);
  await act(async () => void fireEvent.keyDown(document.body, keys));
  expect(undoButton.isConnected).toBe(false);
  await screen.findByRole('button', { name: 'Session' });
});

it('tells on the way back to the sidebar that another chat waits for the user', async () => {
  const chat = fakeSession({ state: 'waiting' });
  const { tell } = await openShell('/', [chat]);
  screen.getByRole('button', { name: 'Hide sidebar' });
  press('KeyB', { ctrlKey: true });
  screen.getByRole('button', { name: 'Show sidebar · Needs input' });
  act(() => tell({ ...chat, state: 'running', revision: 9 }));
  screen.getByRole('button', { name: 'Show sidebar' });
});

it('goes through the chats by keyboard, the newest first', async () => {
  const chat = (id: string, day: number, fields: Partial<Session> = {}) =>
    fakeSession({ session_id: id, last_activity_at: `2026-01-0${day}T00:00:00Z`, ...fields });
  await openShell('/', [chat('old', 1, { state: 'waiting' }), chat('new', 3), chat('mid', 2)]);

  const seen = [
    () => press('BracketRight', { ctrlKey: true, shiftKey: true }),
    () => press('BracketRight', { ctrlKey: true, shiftKey: true }),
    () => press('Digit1', { ctrlKey: true }),
    () => press('Digit9', { ctrlKey: true }),
    () => press('BracketLeft', { ctrlKey: true, shiftKey: true }),
    () => press('KeyA', { ctrlKey: true, altKey: true }),
    () => press('KeyW', { ctrlKey: true }),
  ].map((step) => {
    step();
    return path();
  });
  const [oldest, middle, newest] = ['old', 'mid', 'new'].map((id) => `/sessions/${id}`);
  expect(seen).toEqual([newest, middle, newest, newest, oldest, oldest, '/']);
});

it('draws nothing for the news of a chat, and still knows the order at the next key', async () => {
  const chat = (id: string, day: number) =>
    fakeSession({ session_id: id, last_activity_at: `2026-01-0${day}T00:00:00Z`, revision: day });
  const { tell } = await openShell('/sessions/s2', [chat('s1', 1), chat('s2', 2)]);
  onDraw.mockClear();
  act(() => tell(chat('s1', 3)));
  act(() => tell(chat('s2', 4)));
  act(() => tell(chat('s1', 5)));
  expect(onDraw).not.toHaveBeenCalled();
  press('Digit1', { ctrlKey: true });
  expect(path()).toBe('/sessions/s1');
});

it.each([1200, 400])(
  'searches the chats by key, with the sidebar put away (%i px)',
  async (width) => {
    await page.viewport(width, 800);
    await openShell('/', [fakeSession({ title: 'Harbor' })]);
    const chats = () => screen.queryByRole('navigation', { name: 'Sessions' });
    if (width === 1200) press('KeyB', { ctrlKey: true });
    expect(chats()).toBeNull();
    press('KeyK', { ctrlKey: true });
    expect(chats()).not.toBeNull();
    expect(document.activeElement).toBe(screen.getByRole('combobox', { name: 'Search chats' }));
    press('Enter');
    expect([path(), screen.queryByRole('combobox')]).toEqual(['/sessions/s1', null]);
  },
);

it('draws nothing for the progress of an update but its own button', async () => {
  const { pushUpdate } = await openShell('/');
  onDraw.mockClear();
  act(() => pushUpdate({ state: 'downloading', version: '0.1.13', percent: 42 }));
  screen.getByRole('button', { name: /42%/ });
  expect(onDraw).not.toHaveBeenCalled();
});

it('lists a command only when there is something for it to do', async () => {
  await openShell('/sessions/s1', [fakeSession()]);
  const commands = () => {
    press('KeyP', { ctrlKey: true, shiftKey: true });
    const titles = screen.getAllByRole('option').map((option) => option.textContent);
    press('Escape');
    return titles.filter((title) => /^(Close current|Rename|Go to ·|Toggle)/.test(title));
  };
  expect(commands()).toEqual([
    expect.stringMatching('Toggle sidebar'),
    expect.stringMatching('Rename chat'),
    expect.stringMatching('Close current'),
    expect.stringMatching('Go to · Projects'),
  ]);
  press('KeyW', { ctrlKey: true });
  expect(commands()).toEqual([
    expect.stringMatching('Toggle sidebar'),
    expect.stringMatching('Go to · Projects'),
  ]);
  // This page has no sidebar beside it.
  act(() => screen.getByRole('link', { name: 'Projects' }).click());
  expect(commands()).toEqual([expect.stringMatching('Go to · Projects')]);
});
