import { formatCombo, isBrowserReserved, type ShortcutOs } from './combos.ts';
import { SHORTCUT_GROUPS, SHORTCUTS, type ShortcutDef, type ShortcutId } from './shortcutTable.ts';
import { shortcutTexts } from './shortcutTexts.ts';
import type { Translate } from '#kit/text/useT.ts';

/** Where the interface runs: which keys there are, and whether a browser keeps some for itself. */
export interface KeyEnv {
  os: ShortcutOs;
  web: boolean;
}

/** The combinations to show for a shortcut: those that work here. */
function effectiveCombos({ keys = [], web = [] }: ShortcutDef, env: KeyEnv): readonly string[] {
  if (!env.web) return keys;
  return [...keys.filter((combo) => !isBrowserReserved(combo, env.os)), ...web];
}

/** The shortcut's first key as the user reads it, for menus and tooltips. Empty without one. */
export function primaryShortcutLabel(id: ShortcutId, web: boolean, os: ShortcutOs): string {
  const row = SHORTCUTS.find((shortcut) => shortcut.id === id);
  const [combo] = row ? effectiveCombos(row, { web, os }) : [];
  return combo === undefined ? '' : formatCombo(combo, os);
}

/** What the help list shows, group by group. */
export function groupedShortcuts() {
  return SHORTCUT_GROUPS.map((group) => ({
    group,
    rows: SHORTCUTS.filter((row) => row.group === group.id && row.show !== false),
  })).filter(({ rows }) => rows.length > 0);
}

export function shortcutKeyLabels(row: ShortcutDef, env: KeyEnv, t: Translate): string[] {
  if (!row.mouse) return effectiveCombos(row, env).map((combo) => formatCombo(combo, env.os));
  const names = env.os === 'mac' ? { Alt: '⌥', Mod: '⌘' } : { Alt: 'Alt', Mod: 'Ctrl' };
  return row.mouse.map((modifier) => `${names[modifier]} ${t(shortcutTexts.click)}`);
}

/** What there is to know about a shortcut's keys. Empty for most. */
export function shortcutNote(row: ShortcutDef, env: KeyEnv, t: Translate): string {
  const { keys = [], web = [], mouse, pending } = row;
  const notes: string[] = [];
  if (pending) notes.push(t(pending));
  if (!env.web && web.length > 0 && keys.some((combo) => isBrowserReserved(combo, env.os))) {
    const others = web.map((combo) => formatCombo(combo, env.os)).join(' / ');
    notes.push(t(shortcutTexts.inBrowser, { keys: others }));
  }
  if (!mouse && keys.length > 0 && effectiveCombos(row, env).length === 0) {
    notes.push(t(shortcutTexts.takenByBrowser));
  }
  return notes.join(t(shortcutTexts.noteSep));
}
