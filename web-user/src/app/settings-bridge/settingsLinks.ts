import type { SettingsPane } from '@qd/core/registry/entries.ts';

/** A pane of the settings, and the place in it to show. */
export interface SettingsTarget {
  paneId: string;
  anchor?: string;
}

/** Names under which links know a place in a pane. */
const ALIASES: ReadonlyMap<string, SettingsTarget> = new Map([
  ['github', { paneId: 'connectors', anchor: 'github' }],
  ['notifications', { paneId: 'general', anchor: 'notify' }],
]);

/** The pane itself in place of another name for it. An anchor that was asked for stays. */
export function settingsTarget({ paneId, anchor }: SettingsTarget): SettingsTarget {
  const alias = ALIASES.get(paneId);
  return { paneId: alias?.paneId ?? paneId, anchor: anchor || alias?.anchor };
}

/** The route of a pane. */
export function settingsUrl(request: SettingsTarget): string {
  const { paneId, anchor } = settingsTarget(request);
  return `/settings/${encodeURIComponent(paneId)}${anchor ? `?anchor=${encodeURIComponent(anchor)}` : ''}`;
}

/** Whether the settings are where the id leads. The platform may still lack the pane. */
export function isKnownSettingsPane(
  panes: readonly Pick<SettingsPane, 'id'>[],
  id: string,
): boolean {
  return ALIASES.has(id) || panes.some((pane) => pane.id === id);
}

/** Whether the id leads to one of these panes. */
export function hasSettingsPane(panes: readonly Pick<SettingsPane, 'id'>[], id: string): boolean {
  const { paneId } = settingsTarget({ paneId: id });
  return panes.some((pane) => pane.id === paneId);
}
