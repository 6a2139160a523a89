import { findDrawerTabDef } from '@qd/core/commands/drawer.ts';
import type { DrawerTabDef } from '@qd/core/registry/entries.ts';
import type { DrawerTab } from '@qd/core/stores/drawer.ts';
import type { ReactNode } from 'react';
import { useAppServices } from '../AppServicesProvider.tsx';
import { useCaps } from '../platformHooks.ts';
import { useRegistryList } from '../useStore.ts';
import { Icon, isIconName } from '#kit/ui/index.ts';

export type TabDef = DrawerTabDef<ReactNode>;

/** What the owner of a drawer shows on a tab in place of the usual. */
export interface DrawerTabFace {
  label?: string;
  /** The whole name, where the label is shortened. */
  title?: string;
  icon?: ReactNode;
}

export interface ShownFace extends DrawerTabFace {
  label: string;
  title: string;
}

/** The kinds of tabs that this platform offers, one entry for each. */
export function useTabDefs(): readonly TabDef[] {
  const caps = useCaps();
  const defs = useRegistryList(useAppServices().registries.drawerTabs);
  return defs.filter((def) => findDrawerTabDef(defs, def.type, caps) === def);
}

export function tabFace(
  { type, params }: DrawerTab,
  def: TabDef | undefined,
  given: DrawerTabFace | undefined,
): ShownFace {
  const own = ownFace(def, params);
  const paramTitle = typeof params.title === 'string' && params.title;
  const label = given?.label ?? (paramTitle || (own?.label ?? def?.label ?? type));
  const icon = own?.icon ?? def?.icon;
  return {
    label,
    title: given?.title ?? label,
    icon: given ? given.icon : icon && <DrawerIcon name={icon} size={14} />,
  };
}

/** Nothing for a name that no icon has. */
export function DrawerIcon({ name, size }: { name: string; size: number }) {
  return isIconName(name) ? <Icon name={name} size={size} /> : null;
}

function ownFace(def: TabDef | undefined, params: DrawerTab['params']) {
  try {
    return def?.tabFace?.(params);
  } catch (error) {
    // The tab is still of use under its general name.
    console.error(error);
    return undefined;
  }
}
