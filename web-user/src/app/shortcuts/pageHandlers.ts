import { joinUndos } from '@qd/core/undos.ts';
import type { ShortcutHandler, ShortcutHandlers } from './handlers.ts';
import { clickMenuItem, findOpener, openByKey, type OpenerName } from './pageControls.ts';
import type { OverlayKind } from './useOverlay.ts';

const OPENERS = [
  'model',
  'effort',
  'perm',
  'attach',
  'project',
  'where',
] as const satisfies readonly OpenerName[];

/** Handles the shortcuts that belong to no feature: the overlays, and what stands in the page. */
export function addPageHandlers(
  { add }: Pick<ShortcutHandlers, 'add'>,
  toggleOverlay: (kind: OverlayKind) => void,
): () => void {
  const pickProject: ShortcutHandler = {
    when: () => findOpener('project') !== undefined,
    run(digit = 0) {
      findOpener('project')?.click();
      // The click draws the menu.
      setTimeout(() => clickMenuItem(digit), 0);
    },
  };
  return joinUndos([
    add('help', () => ({ run: () => toggleOverlay('help') })),
    add('palette', () => ({ run: () => toggleOverlay('palette') })),
    add('menuPick', () => ({ run: (digit = 0) => clickMenuItem(digit) })),
    add('projectN', () => pickProject),
    ...OPENERS.map((name) =>
      add(name, () => ({
        when: () => findOpener(name) !== undefined,
        run: () => openByKey(findOpener(name)),
      })),
    ),
  ]);
}
