import { formatMessage } from '@qd/core/text.ts';
import { expect, it } from 'vitest';
import {
  groupedShortcuts,
  shortcutKeyLabels,
  shortcutNote,
  type KeyEnv,
} from './shortcutLabels.ts';

const MAC_APP: KeyEnv = { os: 'mac', web: false };
const MAC_WEB: KeyEnv = { os: 'mac', web: true };
const WIN_WEB: KeyEnv = { os: 'win', web: true };
const rows = groupedShortcuts().flatMap((group) => group.rows);

it.each<[string, KeyEnv, string[], string]>([
  ['prevChat', MAC_APP, ['⇧⌘[', '⌃⇧Tab'], 'In a browser: ⌥↑'],
  ['prevChat', MAC_WEB, ['⌥↑'], ''],
  ['newChat', MAC_APP, ['⌘N', '⇧⌘O'], ''],
  ['newChat', MAC_WEB, ['⇧⌘O'], ''],
  ['newChat', WIN_WEB, ['Ctrl+Shift+O'], ''],
  ['close', MAC_WEB, [], 'Taken by the browser; use the command menu'],
  ['voice', MAC_APP, ['⌃⇧V'], 'Dictation is coming soon. This shortcut does nothing yet.'],
  ['modClick', MAC_WEB, ['⌘ click'], ''],
  ['modClick', WIN_WEB, ['Ctrl click'], ''],
])('shows for %s in %o the keys %o and the note "%s"', (id, env, keys, note) => {
  const t = (pair: Parameters<typeof formatMessage>[0], values = {}) =>
    formatMessage(pair, 'en', values);
  const row = rows.find((shortcut) => shortcut.id === id)!;
  expect([shortcutKeyLabels(row, env, t), shortcutNote(row, env, t)]).toEqual([keys, note]);
});
