import { useEffect, useMemo, useState, type ReactNode } from 'react';
import { useOptionalAppServices } from '../AppServicesProvider.tsx';
import { useLatest } from '#kit/ui/index.ts';
import { detectOs, matchesCombo, parseCombo } from './combos.ts';
import { CommandMenu } from './CommandMenu.tsx';
import { createShortcutDispatcher, type ShortcutRegistries } from './dispatcher.ts';
import { createShortcutHandlers } from './handlers.ts';
import { HelpOverlay } from './HelpOverlay.tsx';
import { isInComposer } from './keyContext.ts';
import { addPageHandlers } from './pageHandlers.ts';
import { paletteItems, type PaletteItem } from './paletteItems.ts';
import { ShortcutsContext, type ShortcutsValue } from './shortcutsContext.ts';
import { useOverlay } from './useOverlay.ts';

export interface ShortcutsProviderProps {
  children: ReactNode;
  /** Whether a browser keeps some keys for itself; by default, unless this is the desktop app. */
  web?: boolean;
  /** By default those of the app. */
  registries?: ShortcutRegistries;
}

/** Listens to the keyboard for everything inside it, and draws the help and the command menu. */
export function ShortcutsProvider({ children, ...options }: ShortcutsProviderProps) {
  const app = useOptionalAppServices();
  const registries = options.registries ?? app?.registries;
  const web = options.web ?? !app?.platform.caps.isClient;
  const [os] = useState(detectOs);
  const [handlers] = useState(createShortcutHandlers);
  const overlay = useOverlay();
  const { toggle } = overlay;
  const latest = useLatest({ app, registries, overlay });

  useEffect(() => addPageHandlers(handlers, toggle), [handlers, toggle]);

  useEffect(() => {
    const dispatch = createShortcutDispatcher({
      os,
      handlers,
      isOverlayOpen: () => latest.current.overlay.isOpen(),
      registries: () => latest.current.registries,
      caps: () => latest.current.app?.platform.caps,
    });
    // The composer sends by Enter, also with a modifier, so this one has to come before it.
    const modEnter = parseCombo('Mod+Enter', os);
    const dispatchEarly = (event: KeyboardEvent) => {
      if (matchesCombo(event, modEnter) && isInComposer(event.target)) dispatch(event);
    };
    window.addEventListener('keydown', dispatch);
    document.addEventListener('keydown', dispatchEarly, { capture: true });
    return () => {
      window.removeEventListener('keydown', dispatch);
      document.removeEventListener('keydown', dispatchEarly, { capture: true });
    };
  }, [os, handlers, latest]);

  const value = useMemo<ShortcutsValue>(
    () => ({
      os,
      web,
      add: handlers.add,
      addCommands: handlers.addCommands,
      openHelp: () => toggle('help'),
      openPalette: () => toggle('palette'),
    }),
    [os, web, handlers, toggle],
  );

  function openSettings(): void {
    overlay.close();
    app?.bus.call('settings.open', { paneId: 'shortcuts' }).catch(() => {});
  }

  function runCommand({ run }: PaletteItem): void {
    // The command finds the focus where its keys would find it, and leaves it there unless it moves it.
    overlay.close();
    setTimeout(run, 0);
  }

  return (
    <ShortcutsContext value={value}>
      {children}
      {overlay.kind === 'help' && (
        <HelpOverlay
          os={os}
          web={web}
          onClose={overlay.close}
          onOpenSettings={app?.bus.has('settings.open') ? openSettings : undefined}
        />
      )}
      {overlay.kind === 'palette' && (
        <CommandMenu
          listItems={() =>
            paletteItems({ handlers, registries, caps: app?.platform.caps, os, web })
          }
          onClose={overlay.close}
          onRun={runCommand}
        />
      )}
    </ShortcutsContext>
  );
}
