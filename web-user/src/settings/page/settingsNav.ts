import type { HostSettingsPane } from '@qd/core/platform/platform.ts';
import type { SettingsPane } from '@qd/core/registry/entries.ts';
import type { TextPair } from '@qd/core/text.ts';

export type SettingsGroup = SettingsPane['group'];

/** In the order of the list. */
export const SETTINGS_GROUPS: readonly { id: SettingsGroup; label: TextPair }[] = [
  { id: 'personal', label: { zh: '个人', en: 'Personal' } },
  { id: 'integrations', label: { zh: '集成', en: 'Integrations' } },
  { id: 'workspace', label: { zh: '工作区', en: 'Workspace' } },
];

/** An entry of the list, in the language of the moment when the list was made. */
export interface SettingsNavItem {
  id: string;
  label: string;
  group: SettingsGroup;
  /** Draws the pane where it comes from the host. */
  host?: HostSettingsPane;
}

/** Whoever reads this on a phone has no keyboard. */
const NOT_ON_PHONES = 'shortcuts';
/** What the host adds stands before this pane, unless it names another place. */
const LAST_OF_GROUP = 'imports';

/** The panes of features and of the host in one list, group by group. */
export function mergeSettingsNav(
  panes: readonly Pick<SettingsPane, 'id' | 'label' | 'group'>[],
  hostPanes: readonly HostSettingsPane[],
  isNarrow: boolean,
): SettingsNavItem[] {
  const own = panes.filter(({ id }) => !isNarrow || id !== NOT_ON_PHONES);
  const added = hostPanes.filter(({ id }) => !own.some((pane) => pane.id === id));

  return SETTINGS_GROUPS.flatMap(({ id: group }) => {
    const items: SettingsNavItem[] = own
      .filter((pane) => pane.group === group)
      .map(({ id, label }) => ({ id, label, group }));
    for (const host of added.filter((pane) => pane.group === group)) {
      const after = items.findIndex(({ id }) => id === host.after);
      const last = items.findIndex(({ id }) => id === LAST_OF_GROUP);
      const index = after === -1 ? last : after + 1;
      const item = { id: host.id, label: host.label, group, host };
      items.splice(index === -1 ? items.length : index, 0, item);
    }
    return items;
  });
}

export function searchSettingsNav(
  items: readonly SettingsNavItem[],
  search: string,
): readonly SettingsNavItem[] {
  const wanted = search.trim().toLowerCase();
  return wanted ? items.filter(({ label }) => label.toLowerCase().includes(wanted)) : items;
}
