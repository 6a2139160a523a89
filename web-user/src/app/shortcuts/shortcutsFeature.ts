import type { Feature } from '../feature.ts';
import { registerShortcutsPane } from './ShortcutsPane.tsx';
import { ShortcutsProvider } from './ShortcutsProvider.tsx';

/** Keyboard shortcuts, their help, and the menu that runs any command by name. */
export const shortcutsFeature: Feature = {
  name: 'shortcuts',
  register: ({ registries }) => registerShortcutsPane(registries),
  ShellProvider: ShortcutsProvider,
};
