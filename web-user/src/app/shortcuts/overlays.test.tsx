import { createCommandBus } from '@qd/core/commands/index.ts';
import { createRegistries } from '@qd/core/registry/index.ts';
import { render, screen } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { AppServices } from '../appServices.ts';
import { AppServicesProvider } from '../AppServicesProvider.tsx';
import { fakePlatform } from '#testing/fakePlatform.ts';
import { initI18n } from '#kit/text/language.ts';
import '#kit/ui/theme/base.css';
import { usePaletteCommands, useShortcut } from './shortcutsContext.ts';
import { ShortcutsProvider } from './ShortcutsProvider.tsx';

const OPEN_HELP = '{Control>}/{/Control}';
const OPEN_MENU = '{Control>}{Shift>}P{/Shift}{/Control}';
const ran = vi.fn();
const registries = createRegistries();

function Page({ hasChat = true }: { hasChat?: boolean }) {
  useShortcut('rename', { when: () => hasChat, run: () => ran('rename') });
  useShortcut('sidebar', { run: () => ran('sidebar', document.querySelector('.kb-ov')) });
  useShortcut('gotoChat', { run: ran });
  usePaletteCommands([{ group: 'Settings', title: 'Billing', run: () => ran('billing') }]);
  return <textarea aria-label="Message" />;
}

function renderPage(props: Parameters<typeof Page>[0] = {}) {
  render(
    <ShortcutsProvider web={false} registries={registries}>
      <Page {...props} />
    </ShortcutsProvider>,
  );
  screen.getByLabelText('Message').focus();
}

const options = () => screen.getAllByRole('option').map(({ textContent }) => textContent);
const selected = () => screen.getByRole('option', { selected: true }).textContent;

beforeEach(() => {
  initI18n({ initial: 'en' });
  ran.mockReset();
});

it('changes from help to command menu, and gives the focus back to where it was at first', async () => {
  renderPage();
  const closePopovers = vi.fn();
  document.addEventListener('qd:pop-open', closePopovers, { once: true });
  await userEvent.keyboard(OPEN_HELP);
  expect(closePopovers).toHaveBeenCalledOnce();
  const help = screen.getByRole('dialog', { name: 'Keyboard shortcuts' });
  expect(document.activeElement).toBe(screen.getByRole('button', { name: 'Close' }));

  await userEvent.keyboard('{Control>}b{/Control}{Shift>}{Tab}{/Shift}{Tab}');
  expect(help.contains(document.activeElement)).toBe(true);

  await userEvent.keyboard(OPEN_MENU);
  expect(screen.getByRole('dialog', { name: 'Command menu' })).not.toBe(help);
  await userEvent.keyboard('{Escape}');
  expect(screen.queryByRole('dialog')).toBeNull();
  expect(document.activeElement).toBe(screen.getByLabelText('Message'));
  expect(ran).not.toHaveBeenCalled();
});

it('closes by Escape also after a press on its text, and by a press beside it', async () => {
  renderPage();
  await userEvent.keyboard(OPEN_HELP);
  await userEvent.click(screen.getByText('Open settings'));
  await userEvent.keyboard('{Escape}');
  expect(screen.queryByRole('dialog')).toBeNull();

  await userEvent.keyboard(OPEN_MENU);
  await userEvent.click(document.querySelector('.kb-ov')!, { position: { x: 2, y: 2 } });
  expect(screen.queryByRole('dialog')).toBeNull();
});

it('leads from the help to the settings, once there are any', async () => {
  const bus = createCommandBus();
  const app = { bus, registries, platform: fakePlatform() } as Partial<AppServices> as AppServices;
  render(
    <AppServicesProvider value={app}>
      <ShortcutsProvider>Page</ShortcutsProvider>
    </AppServicesProvider>,
  );
  await userEvent.keyboard(OPEN_HELP);
  expect(screen.queryByRole('button', { name: 'View in Settings' })).toBeNull();
  await userEvent.keyboard(OPEN_HELP);

  bus.handle('settings.open', ran);
  await userEvent.keyboard(OPEN_HELP);
  await userEvent.click(screen.getByRole('button', { name: 'View in Settings' }));
  expect(ran).toHaveBeenCalledWith({ paneId: 'shortcuts' });
  expect(screen.queryByRole('dialog')).toBeNull();
});

it('lists what can run now, each command once', async () => {
  const undos = [
    registries.commands.register({ id: 'shell.toggleSidebar', label: 'Sidebar', run: ran }),
    registries.shortcuts.register({
      id: 'shell.toggleSidebar',
      keys: 'mod+\\',
      command: 'shell.toggleSidebar',
      scope: 'global',
    }),
    registries.commands.register({ id: 'log', label: 'Open log', run: ran }),
    registries.commands.register({ id: 'no', label: 'No', enabled: () => false, run: ran }),
  ];
  renderPage({ hasChat: false });
  await userEvent.keyboard(OPEN_MENU);
  expect(options()).toEqual([
    'Keyboard shortcutsGeneralCtrl/',
    'Toggle sidebarGeneralCtrl\\',
    'BillingSettings',
    'Open logOther',
  ]);
  for (const undo of undos) undo();
});

it('finds a command by name or group, and runs it once the menu is gone', async () => {
  renderPage();
  await userEvent.keyboard(OPEN_MENU);
  await userEvent.keyboard('{ArrowUp}');
  expect(selected()).toBe('BillingSettings');
  await userEvent.keyboard('{ArrowDown}{ArrowDown} general');
  expect(selected()).toContain('Keyboard shortcuts');

  await userEvent.keyboard('{ArrowDown}{Enter}');
  await vi.waitFor(() => expect(ran.mock.calls).toEqual([['sidebar', null]]));
  // Where the same command would find it by its keys.
  const message = screen.getByLabelText<HTMLTextAreaElement>('Message');
  expect([document.activeElement, message.value]).toEqual([message, '']);

  await userEvent.keyboard(OPEN_MENU);
  await userEvent.keyboard('nothing like it{Enter}');
  screen.getByText('No matching commands');
});
