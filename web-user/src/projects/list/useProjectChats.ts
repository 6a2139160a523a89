import type { Session } from '@qd/contracts/session.ts';
import type { ApiClient } from '@qd/core/api/client.ts';
import { readPages } from '@qd/core/api/pages.ts';
import { useState } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { PER_PROJECT_LIMIT, projectSessions } from '#app/session-lists/index.ts';
import { useAsyncData } from '#app/useAsyncData.ts';

const PAGE_SIZE = 200;

/** All chats that a project has now: at once those that are listed, and soon the others. */
export function useProjectChats(
  projectId: string,
  listListed: () => readonly Session[],
): readonly Session[] {
  const { call } = useAppServices().api;
  const [listed] = useState(listListed);
  // Without an answer, those that are listed serve.
  const { data: chats = listed } = useAsyncData(
    // Fewer than the lists hold of each project are all that there are.
    async () => (listed.length < PER_PROJECT_LIMIT ? listed : loadProjectChats(call, projectId)),
    [call, projectId],
    [listed],
  );
  return chats;
}

async function loadProjectChats(call: ApiClient['call'], project_id: string): Promise<Session[]> {
  const chats: Session[] = [];
  const load = (cursor?: string) =>
    call('session.ListRecentSessions', { project_id, page: { limit: PAGE_SIZE, cursor } });
  for await (const { sessions = [] } of readPages(load)) chats.push(...sessions);
  return projectSessions(chats, project_id);
}
