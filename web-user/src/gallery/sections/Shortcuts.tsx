import { createCommandBus } from '@qd/core/commands/index.ts';
import { createRegistries } from '@qd/core/registry/index.ts';
import { useEffect, useMemo, type ReactNode } from 'react';
import type { AppServices } from '#app/appServices.ts';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { usePlatform } from '#app/platform/PlatformProvider.tsx';
import { ShortcutsProvider, SHORTCUTS, useShortcut, useShortcutEnv } from '#app/shortcuts/index.ts';
import { ShortcutList } from '#app/shortcuts/ShortcutList.tsx';
import { ShortcutsPane } from '#app/shortcuts/ShortcutsPane.tsx';
import type { ShortcutDef } from '#app/shortcuts/shortcutTable.ts';
import { shortcutTexts } from '#app/shortcuts/shortcutTexts.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, useToast } from '#kit/ui/index.ts';

const HANDLED = [
  'sidebar',
  'newChat',
  'search',
  'prevChat',
  'rename',
  'archive',
  'files',
  'split2',
];

export default function Shortcuts() {
  return (
    <AppWithSettings>
      <ShortcutsProvider web={false}>
        {SHORTCUTS.filter(({ id }) => HANDLED.includes(id)).map((row) => (
          <Handler key={row.id} row={row} />
        ))}
        <div className="gal-group">
          <ShortcutsPane />
        </div>
        <div className="gal-group">
          <Openers />
          <h2>Windows, browser</h2>
          <div className="kb-settings">
            <ShortcutList os="win" web />
          </div>
        </div>
      </ShortcutsProvider>
    </AppWithSettings>
  );
}

/** As much of an app as the shortcuts ask for. */
function AppWithSettings({ children }: { children: ReactNode }) {
  const platform = usePlatform();
  const toast = useToast();
  const app = useMemo(
    () => ({ platform, bus: createCommandBus(), registries: createRegistries<ReactNode>() }),
    [platform],
  );
  useEffect(() => app.bus.handle('settings.open', ({ paneId }) => toast(paneId)), [app, toast]);
  return (
    <AppServicesProvider value={app as Partial<AppServices> as AppServices}>
      {children}
    </AppServicesProvider>
  );
}

/** Says which command ran. */
function Handler({ row }: { row: ShortcutDef }) {
  const t = useT();
  const toast = useToast();
  useShortcut(row.id, { run: () => toast(t(row)) });
  return null;
}

function Openers() {
  const t = useT();
  const { openHelp, openPalette } = useShortcutEnv();
  return (
    <div className="gal-line">
      <Button onClick={openHelp}>{t(shortcutTexts.title)}</Button>
      <Button onClick={openPalette}>{t(shortcutTexts.palette)}</Button>
    </div>
  );
}
