import { isApiErrorCode } from '@qd/core/api/errors.ts';
import type { TextPair } from '@qd/core/text.ts';
import { useEffect, useRef } from 'react';
import { useNavigate } from 'react-router';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { useShellActions } from '#app/shell/index.ts';
import { useT } from '#kit/text/useT.ts';
import { useToast } from '#kit/ui/index.ts';
import { notificationTarget } from '../notificationRoute.ts';
import { useInbox } from './InboxProvider.tsx';
import { rowRoute, type NotificationGroup } from './inboxRows.ts';
import { inboxTexts as texts } from './inboxTexts.ts';

/** Leads to the item of a row, unless that is gone. Of several clicks the last one counts. */
export function useOpenNotification(): (group: NotificationGroup) => Promise<void> {
  const t = useT();
  const toast = useToast();
  const navigate = useNavigate();
  const inbox = useInbox();
  const { call } = useSettingsEnv();
  const { data: projects } = useShellActions().projects;
  const lastClick = useRef(0);
  useEffect(
    () => () => {
      lastClick.current += 1;
    },
    [],
  );

  /** Why there is nothing to open. */
  async function findLoss({ head }: NotificationGroup): Promise<TextPair | undefined> {
    const { type, id } = notificationTarget(head);
    if (type === 'session') {
      const isDeleted = await call('session.GetSession', { session_id: id }).then(
        ({ state }) => state === 'deleted',
        // The chat's own page says what else may be wrong.
        (error) => isApiErrorCode(error, 'NOT_FOUND'),
      );
      return isDeleted ? texts.chatDeleted : undefined;
    }
    const isOfProject = type === 'project' || type === 'project_env';
    const isGone = isOfProject && projects?.every(({ project_id }) => project_id !== id);
    return isGone ? texts.projectDeleted : undefined;
  }

  return async (group) => {
    const route = rowRoute(group);
    if (!route) return;
    lastClick.current += 1;
    const click = lastClick.current;
    const [loss] = await Promise.all([findLoss(group), inbox.markRead(group.unreadIds)]);
    if (click !== lastClick.current) return;
    if (loss) toast(t(loss), { error: true });
    else void navigate(route);
  };
}
