// What other features need of the keyboard shortcuts.

export { detectOs, formatCombo } from './combos.ts';
export type { PaletteCommand, ShortcutHandler } from './handlers.ts';
export { keyContext } from './keyContext.ts';
export { isVisibleElement } from './pageControls.ts';
export { PAGE_MARKS, pageMark } from './pageMarks.ts';
export {
  usePaletteCommands,
  useShortcut,
  useShortcutEnv,
  useShortcutLabel,
  useShownKeys,
} from './shortcutsContext.ts';
export { ShortcutsProvider } from './ShortcutsProvider.tsx';
export { SHORTCUTS, type ShortcutId } from './shortcutTable.ts';
