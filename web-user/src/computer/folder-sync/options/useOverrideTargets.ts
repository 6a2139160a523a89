/*
 * Gathers the projects and chats that can be listed with a sync mode of their own. Projects and
 * recent chats are read for the workspace, and chats that have an override but aren't among the
 * recent ones are then looked up one by one. Those are kept in a map for as long as the component
 * lives, and the result joins them to the recent chats.
 */
import type { Project } from '@qd/contracts/project.ts';
import type { ListSessionsResponse } from '@qd/contracts/session.ts';
import type { SyncOverride } from '@qd/contracts/sync.ts';
import { readPages } from '@qd/core/api/pages.ts';
import { useState } from 'react';
import type { AppServices } from '#app/appServices.ts';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useAsyncData } from '#app/useAsyncData.ts';
import { translate } from '#kit/text/language.ts';
import { overrideTexts } from './overrideTexts.ts';
import type { SyncChat } from './overrideGroups.ts';

type Call = AppServices['api']['call'];

/**
 * Together with the page size this bounds the recent chats at 5 × 200 = 1,000.
 */
const PAGES = 5;
const PAGE_SIZE = 200;

/** What can have a mode of its own: projects and their recent chats, and whatever has one already. */
export function useOverrideTargets(workspaceId: string, overrides: readonly SyncOverride[]) {
  const { call } = useAppServices().api;
  const projects = useAsyncData(async () => {
    const answer = await call('project.ListProjects', {
      workspace_id: workspaceId,
    });
    return answer.projects ?? NO_PROJECTS;
  }, [call, workspaceId]);
  const { data: recent } = useAsyncData(
    () => loadRecentChats(call, workspaceId),
    [call, workspaceId],
  );

  // A chat stays in the list when it has given up its own mode.
  const [others] = useState(() => new Map<string, SyncChat>());
  // Until the recent chats are in, the optional call gives undefined and the filter drops every
  // id, so no chat is looked up that the list may yet contain.
  const missing = overrides
    .filter(({ scope }) => scope === 'session')
    .map(({ scope_id }) => scope_id)
    .filter((id) => recent?.every((chat) => chat.id !== id) && !others.has(id));
  // The array of missing ids is new on each render, so it is joined to a string that compares
  // equal while the ids are the same.
  const { data: found = NO_CHATS } = useAsyncData(
    async () => {
      await Promise.all(
        missing.map(async (id) => {
          const chat = await loadChat(call, id).catch(() => undefined);
          // A chat that can't be read is kept under its id as title. It still shows, and it no
          // longer counts as missing, so it isn't asked for again.
          others.set(id, chat ?? { id, title: id });
        }),
      );
      return [...others.values()];
    },
    [call],
    [missing.join()],
  );

  // The chats stay undefined until the recent ones are in; looked-up chats are added after them.
  return {
    projects: projects.data,
    /** Why there are no projects. */
    error: projects.error,
    chats: recent && [...recent, ...found],
  };
}

const NO_PROJECTS: readonly Project[] = [];
/**
 * One shared array keeps the same identity between renders, where a literal in the hook would look
 * like a change each time.
 */
const NO_CHATS: readonly SyncChat[] = [];

/** What could be read when a page fails. */
async function loadRecentChats(call: Call, workspaceId: string): Promise<SyncChat[]> {
  const chats: SyncChat[] = [];
  // The catch is on each page, not around the loop: if the third page fails, up to 400 chats from
  // the first two are still returned.
  const load = (cursor?: string) =>
    call('session.ListRecentSessions', {
      workspace_id: workspaceId,
      standalone: false,
      page: { limit: PAGE_SIZE, cursor },
    }).catch((): ListSessionsResponse => ({ sessions: [] }));
  for await (const { sessions = [] } of readPages(load, { maxPages: PAGES })) {
    for (const { session_id, title, project_id } of sessions) {
      chats.push({
        id: session_id,
        title: title || translate(overrideTexts.untitled),
        projectId: project_id,
      });
    }
  }
  return chats;
}

/**
 * Unlike a recent chat, one without a title shows its id. A failed call rejects, and the caller
 * turns that into a fallback entry.
 */
async function loadChat(call: Call, id: string): Promise<SyncChat> {
  const { title, project_id } = await call('session.GetSession', { session_id: id });
  return { id, title: title || id, projectId: project_id };
}
