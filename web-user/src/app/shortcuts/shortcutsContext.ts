import { createContext, use, useCallback, useEffect, useMemo } from 'react';
import { useLatest, useWideLayout } from '#kit/ui/index.ts';
import { detectOs } from './combos.ts';
import type { PaletteCommand, ShortcutHandler, ShortcutHandlers } from './handlers.ts';
import { primaryShortcutLabel, type KeyEnv } from './shortcutLabels.ts';
import type { ShortcutId } from './shortcutTable.ts';

export interface ShortcutEnv extends KeyEnv {
  /** Opens the list of shortcuts, or closes it. */
  openHelp: () => void;
  /** Opens the command menu, or closes it. */
  openPalette: () => void;
}

export interface ShortcutsValue
  extends ShortcutEnv, Pick<ShortcutHandlers, 'add' | 'addCommands'> {}

export const ShortcutsContext = createContext<ShortcutsValue | null>(null);

/**
 * Handles a shortcut while the component is mounted and has a handler to give. Of several handlers the
 * newest that accepts the key runs.
 */
export function useShortcut(id: ShortcutId, handler: ShortcutHandler | null | undefined): void {
  const add = use(ShortcutsContext)?.add;
  const latest = useLatest(handler);
  const isHandled = Boolean(handler);

  useEffect(
    () => (isHandled ? add?.(id, () => latest.current) : undefined),
    [add, id, isHandled, latest],
  );
}

/** Adds entries to the command menu while the component is mounted. */
export function usePaletteCommands(commands: readonly PaletteCommand[]): void {
  const addCommands = use(ShortcutsContext)?.addCommands;
  const latest = useLatest(commands);
  useEffect(() => addCommands?.(() => latest.current), [addCommands, latest]);
}

/** Gives a text followed by the keys of a shortcut, for tooltips. */
export function useShortcutLabel(): (text: string, id: ShortcutId) => string {
  const value = use(ShortcutsContext);
  const { os, web } = value ?? {};
  return useCallback(
    (text, id) => {
      const keys = os && web !== undefined ? primaryShortcutLabel(id, web, os) : '';
      return keys ? `${text}  ${keys}` : text;
    },
    [os, web],
  );
}

/** The keys of a shortcut as they stand beside what it does. Phones have none. */
export function useShownKeys(id: ShortcutId | undefined): string | undefined {
  const { os, web } = useShortcutEnv();
  const hasKeys = useWideLayout();
  return (hasKeys && id && primaryShortcutLabel(id, web, os)) || undefined;
}

/** Outside the provider, the keys of a browser and nothing to open. */
export function useShortcutEnv(): KeyEnv & Partial<ShortcutEnv> {
  const value = use(ShortcutsContext);
  return useMemo(() => value ?? { os: detectOs(), web: true }, [value]);
}
