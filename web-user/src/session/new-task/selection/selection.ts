import type { Host, NewSessionSelection, SelectionContext } from './context.ts';
import {
  defaultHost,
  hostAllowed,
  hostBlock,
  type HostReason,
  normaliseHost,
  resolveHost,
} from './hosts.ts';
import type { NewSessionPrefs } from './newSessionPrefs.ts';
import { projectBlock, type ProjectReason } from './projects.ts';

// The place and the project of the next task: where they begin, and what follows from a change.

export type SendCheck =
  | { ok: true }
  | { ok: false; reason: 'folder_unavailable'; folder: ProjectReason }
  | { ok: false; reason: 'device_offline' }
  | { ok: false; reason: 'host_unavailable'; host: HostReason };

/** Whether a task can start with this selection now. */
export function sendCheck(
  context: SelectionContext,
  { host, projectId }: NewSessionSelection,
): SendCheck {
  const { block: folder } = projectBlock(context, projectId);
  if (folder) return { ok: false, reason: 'folder_unavailable', folder };
  const { block, offline } = hostBlock(context, host, projectId);
  if (!block) return { ok: true };
  if (offline) return { ok: false, reason: 'device_offline' };
  return { ok: false, reason: 'host_unavailable', host: block };
}

export interface StartSelectionOptions {
  context: SelectionContext;
  prefs: NewSessionPrefs;
  /** The project that the page's address names; null when it asks for none. */
  entry?: string | null;
}

/** What the page opens with: what its address names, else what was chosen last, as far as it works. */
export function resolveStartSelection({
  context,
  prefs,
  entry,
}: StartSelectionOptions): NewSessionSelection {
  if (entry) {
    if (projectBlock(context, entry).block !== 'missing') {
      return { projectId: entry, host: defaultHost(context, entry) };
    }
    return { projectId: null, host: resolveHost(context, prefs.host, null) };
  }

  const remembered = entry === null ? null : (prefs.projectId ?? null);
  const { block, offline } = projectBlock(context, remembered);
  if (offline) return { projectId: null, host: 'cloud' };
  const projectId = block ? null : remembered;
  return { projectId, host: resolveHost(context, prefs.host, projectId) };
}

/** The selection after a change of what it depends on; the same one while it still works. */
export function reconcileSelection(
  context: SelectionContext,
  selection: NewSessionSelection,
  /** `entry`: the project is the one that the page's address names. It stays, and says what is wrong. */
  { entry }: { entry: boolean },
): NewSessionSelection {
  const { block } = projectBlock(context, selection.projectId);
  const isKept = !block || (entry && block !== 'missing');
  const projectId = isKept ? selection.projectId : null;
  const host = hostFor(context, selection.host, projectId);
  const isSame = projectId === selection.projectId && host === selection.host;
  return isSame ? selection : { host, projectId };
}

/** The host if it goes with the project, else the project's own. */
function hostFor(context: SelectionContext, host: Host, projectId: string | null): Host {
  return hostAllowed(context, host, projectId)
    ? normaliseHost(context, host)
    : defaultHost(context, projectId);
}

export type SelectionChange = { host: Host } | { projectId: string | null };

export interface SelectionChangeResult {
  sel: NewSessionSelection;
  /** What is to be remembered. Unset when the change isn't possible. */
  writes?: Pick<NewSessionPrefs, 'host' | 'projectId'>;
}

/** What the user's choice leads to. */
export function applySelectionChange(
  context: SelectionContext,
  selection: NewSessionSelection,
  change: SelectionChange,
  /** Until the user picks a host, a new project takes the remembered one. */
  { hostPicked, rememberedHost }: { hostPicked: boolean; rememberedHost?: Host },
): SelectionChangeResult {
  if ('host' in change) {
    if (!hostAllowed(context, change.host, selection.projectId)) return { sel: selection };
    const host = normaliseHost(context, change.host);
    return { sel: { ...selection, host }, writes: { host } };
  }

  const { projectId } = change;
  if (projectBlock(context, projectId).block) return { sel: selection };
  if (!hostPicked) {
    const host = resolveHost(context, rememberedHost, projectId);
    return { sel: { host, projectId }, writes: { projectId } };
  }
  const host = hostFor(context, selection.host, projectId);
  const hasMoved = host !== selection.host;
  return { sel: { host, projectId }, writes: { projectId, ...(hasMoved && { host }) } };
}
