/*
 * Works out whether folders sync by themselves or by hand, at three levels: session, project and
 * user. `levelsOf` turns a request into a list of levels, nearest first and always ending with the
 * user. A write goes to the first level, while a read takes the nearest level that has a choice.
 * One table holds the choices of all levels, and a missing entry means that the level follows the
 * one above.
 */
import type {
  ListSyncOverridesResponse,
  SyncMode,
  SyncOverride,
  SyncSettings,
} from '@qd/contracts/sync.ts';
import {
  projectOf,
  ServiceError,
  sessionOf,
  type OperationHandlers,
  type Owner,
  type Params,
} from '../operation.ts';
import { invalid, readText } from '../params.ts';
import { defineTable } from '../state.ts';

/** A choice of somebody. `inherit` is never kept: it is the absence of a choice. */
export type KeptSyncSettings =
  | { scope: 'user'; mode: SyncMode | 'custom'; custom_default?: SyncMode }
  | { scope: SyncOverride['scope']; mode: SyncMode };

/** By the id of the user, the project or the session. */
export const syncSettings = defineTable<KeptSyncSettings>('sync-settings');

/** From the nearest to the farthest. */
type Levels = [scope: SyncSettings['effective_source'], id: string][];

/** How folders are kept in step: a chat follows its project, and that the user, until told otherwise. */
export const syncHandlers = {
  'sync.GetSyncSettings': (params, context) => settingsAt(levelsOf(params, context), context),

  'sync.PutSyncSettings'(params, context): SyncSettings {
    const { state, user } = context;
    const levels = levelsOf(params, context);
    // The cast holds because `levelsOf` always puts at least the user in the list.
    const [[scope, id]] = levels as [Levels[number]];
    const mode = readText(params, 'mode');
    // Going back to `inherit` deletes the entry, since a stored one would stop the search in
    // `settingsAt`. The user has nobody to follow, so there `inherit` falls through to the error.
    if (scope !== 'user' && mode === 'inherit') syncSettings(state).delete(id);
    else if (isMode(mode)) syncSettings(state).set(id, { scope, mode });
    else if (scope === 'user' && mode === 'custom') {
      // Without a new default the kept one stays: `custom` with `manual`, sent again without
      // `custom_default`, remains `manual`. Choosing plain `auto` or `manual` in between replaces
      // the whole entry and forgets it.
      const custom_default = readText(params, 'custom_default') ?? customDefaultOf(id, context);
      if (!isMode(custom_default)) throw invalid('custom_default');
      syncSettings(state).set(id, { scope, mode, custom_default });
    } else throw invalid('mode');
    // The message carries no settings, as one change can alter what many chats follow. Clients
    // have to read again.
    state.notifyUser(user.user_id, 'sync.settings_changed', {});
    return settingsAt(levels, context);
  },

  'sync.ListSyncOverrides': (_params, context): ListSyncOverridesResponse => ({
    overrides: [...syncSettings(context.state)].flatMap(([scope_id, { scope, mode }]) =>
      scope !== 'user' && isMode(mode) && isThere(scope, scope_id, context)
        ? [{ scope, scope_id, mode, effective_mode: mode }]
        : [],
    ),
  }),
} satisfies OperationHandlers;

function levelsOf(params: Params, owner: Owner): Levels {
  const user: Levels = [['user', owner.user.user_id]];
  const project = (project_id: string | undefined): Levels =>
    project_id ? [['project', project_id], ...user] : user;
  // A session goes before a project in the same request, and its project is taken from the session
  // itself. A session without a project follows the user directly.
  if (readText(params, 'session_id') !== undefined) {
    const { session_id, project_id } = sessionOf(params, owner).session;
    return [['session', session_id], ...project(project_id)];
  }
  if (readText(params, 'project_id') === undefined) return user;
  return project(projectOf(params, owner).project_id);
}

function settingsAt(levels: Levels, { state }: Owner): SyncSettings {
  const [[scope, id]] = levels as [Levels[number]];
  const own = syncSettings(state).get(id);
  // With no choice at any level the user counts as the source. For a chat without a choice, a
  // project on `auto` and a user on `manual`, this finds the project, so the result is `auto`.
  const [effective_source, sourceId] =
    levels.find(([, level]) => syncSettings(state).has(level)) ?? levels.at(-1)!;
  const chosen = syncSettings(state).get(sourceId)?.mode ?? 'auto';
  // `mode` is what this level itself chose, `effective_mode` what applies. `custom` never shows as
  // effective: it resolves to its default, and only a user's entry can hold it.
  return {
    mode: own?.mode ?? (scope === 'user' ? 'auto' : 'inherit'),
    ...(own?.scope === 'user' && own.custom_default && { custom_default: own.custom_default }),
    effective_mode: chosen === 'custom' ? customDefaultOf(sourceId, { state }) : chosen,
    effective_source,
  };
}

function customDefaultOf(userId: string, { state }: Pick<Owner, 'state'>): SyncMode {
  const settings = syncSettings(state).get(userId);
  return (settings?.scope === 'user' && settings.custom_default) || 'auto';
}

/**
 * The table isn't divided by user, so the lookups serve as the filter: a project or session that
 * they refuse to this owner is left out. Errors other than `ServiceError` still surface.
 */
function isThere(scope: SyncOverride['scope'], id: string, owner: Owner): boolean {
  try {
    if (scope === 'project') projectOf({ project_id: id }, owner);
    else sessionOf({ session_id: id }, owner);
    return true;
  } catch (error) {
    if (error instanceof ServiceError) return false;
    throw error;
  }
}

/**
 * Turns down `inherit` and `custom` as well as missing text, so callers must deal with those two
 * themselves.
 */
function isMode(mode: string | undefined): mode is SyncMode {
  return mode === 'auto' || mode === 'manual';
}
