import type { AppServices } from '#app/appServices.ts';

/** The list of changes, at a file. Without a way there, the list itself. */
export function showChangesAt(
  bus: AppServices['bus'],
  sessionId: string,
  path: string,
  showTab: () => void,
): void {
  if (!bus.has('drawer.open')) showTab();
  else bus.call('drawer.open', { type: 'changes', sessionId, path }).catch(showTab);
}
