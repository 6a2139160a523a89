import { selectSession } from '@qd/core/stores/sessions.ts';
import { useEffect, useRef } from 'react';
import { useLocation } from 'react-router';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useChatTitle } from '#app/session-lists/index.ts';
import { useSettingsPanes } from '#app/settings-bridge/index.ts';
import { useShellActions } from '#app/shell/index.ts';
import { useStore } from '#app/useStore.ts';
import { BRAND_TEXT } from '#kit/text/brand.ts';
import { useT } from '#kit/text/useT.ts';
import { announce } from '#kit/ui/index.ts';
import { useUnreadCount } from '#settings/notifications/index.ts';
import { shellCommandTexts as texts } from './commands/shellCommandTexts.ts';

/**
 * Names the page in the document's title, by which tabs, windows and screen readers tell pages apart, and
 * by ear when it is opened.
 */
export function DocumentTitle(): null {
  const name = usePageName();
  const { notify, caps } = useAppServices().platform;
  // The app's window has the product's name before the title.
  const suffix = caps.isClient ? '' : ` · ${BRAND_TEXT.title}`;
  const unread = useUnreadCount();
  useEffect(() => {
    document.title = name ? name + suffix : BRAND_TEXT.title;
    // In browsers the badge stands in the title.
    if (unread > 0) notify.setBadge(unread);
  }, [name, suffix, notify, unread]);
  const { pathname } = useLocation();
  const told = useRef(pathname);
  useEffect(() => {
    // The focus may stay where it was. Later the page may get another name, which is no news.
    if (told.current === pathname || (!name && pathname !== '/')) return;
    told.current = pathname;
    if (name) announce(name);
  }, [name, pathname]);
  useEffect(
    () => () => {
      document.title = BRAND_TEXT.title;
    },
    [],
  );
  return null;
}

function usePageName(): string | undefined {
  const t = useT();
  const [, area = '', id = ''] = useLocation().pathname.split('/');
  const session = useStore(
    useAppServices().stores.sessions,
    selectSession(area === 'sessions' ? id : ''),
  );
  const titleOf = useChatTitle();
  const { projects } = useShellActions();
  const panes = useSettingsPanes();

  switch (area) {
    case 'sessions':
      return session && titleOf(session);
    case 'projects':
    case 'new':
      return projects.data?.find(({ project_id }) => project_id === id)?.name ?? t(texts.projects);
    case 'settings':
      return panes.find((pane) => pane.id === id)?.label ?? t(texts.settings);
    case 'schedules':
    case 'computer':
    case 'activity':
      return t(texts[area]);
    default:
      return undefined;
  }
}
