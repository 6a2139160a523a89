import type { PlatformCaps } from '@qd/core/platform/platform.ts';
import { translate } from '#kit/text/language.ts';
import {
  comboSignature,
  formatCombo,
  isBrowserReserved,
  normalizeKeys,
  parseCombo,
} from './combos.ts';
import { isCommandAvailable, type ShortcutRegistries } from './dispatcher.ts';
import type { ShortcutHandlers } from './handlers.ts';
import { primaryShortcutLabel, type KeyEnv } from './shortcutLabels.ts';
import { SHORTCUT_GROUPS, SHORTCUTS, type ShortcutDef } from './shortcutTable.ts';
import { shortcutTexts } from './shortcutTexts.ts';

/** A command that can run now, in the current language. */
export interface PaletteItem {
  id: string;
  title: string;
  group: string;
  /** Its keys, as the user reads them. */
  key?: string;
  run: () => void;
}

export interface PaletteSources extends KeyEnv {
  handlers: Pick<ShortcutHandlers, 'of' | 'commands'>;
  registries: ShortcutRegistries | undefined;
  caps: PlatformCaps | undefined;
}

/** What the command menu lists: shortcuts that somebody handles, then what features have added. */
export function paletteItems(sources: PaletteSources): PaletteItem[] {
  const { handlers, os, web } = sources;
  const shortcuts = SHORTCUTS.flatMap((row) => {
    const handler = isListed(row) && handlers.of(row.id).find(({ when }) => when?.() ?? true);
    return handler ? [{ row, handler }] : [];
  });

  return [
    ...shortcuts.map(({ row, handler }) => ({
      id: row.id,
      title: translate(row),
      group: groupLabel(row),
      key: primaryShortcutLabel(row.id, web, os),
      run: () => handler.run(),
    })),
    ...handlers
      .commands()
      .filter(({ when }) => when?.() ?? true)
      .map(({ group, title, run }) => ({ id: `${group}:${title}`, title, group, run })),
    ...commandItems(
      sources,
      shortcuts.map(({ row }) => row),
    ),
  ];
}

/** The commands of the registry, but for those that a listed shortcut stands for already. */
function commandItems(
  { registries, caps, os, web }: PaletteSources,
  listed: readonly ShortcutDef[],
): PaletteItem[] {
  const signatureOf = (combo: string) => comboSignature(parseCombo(combo, os));
  const taken = new Set(
    listed.flatMap(({ keys = [], web: more = [] }) => [...keys, ...more]).map(signatureOf),
  );
  const keysOf = (command: string) => {
    const shortcut = registries?.shortcuts.list().find((entry) => entry.command === command);
    return shortcut && normalizeKeys(shortcut.keys);
  };

  return (registries?.commands.list() ?? [])
    .filter((command) => isCommandAvailable(command, caps))
    .map((command) => ({ command, keys: keysOf(command.id) }))
    .filter(({ keys }) => !keys || !taken.has(signatureOf(keys)))
    .map(({ command: { id, label, group, run }, keys }) => ({
      id: `cmd:${id}`,
      title: label,
      group: group ?? translate(shortcutTexts.other),
      key: keys && !(web && isBrowserReserved(keys, os)) ? formatCombo(keys, os) : undefined,
      run: () => run(),
    }));
}

/** Those left out need a digit, a place in the page, or the menu itself to be closed. */
function isListed({ id, context, display }: ShortcutDef): boolean {
  return !display && !context && !['palette', 'gotoChat', 'projectN'].includes(id);
}

function groupLabel({ group }: ShortcutDef): string {
  const named = SHORTCUT_GROUPS.find(({ id }) => id === group);
  return named ? translate(named) : '';
}

export function filterPaletteItems(items: readonly PaletteItem[], query: string): PaletteItem[] {
  const words = query.trim().toLowerCase();
  return items.filter(({ title, group }) => `${title} ${group}`.toLowerCase().includes(words));
}
