import type { Notification } from '@qd/contracts/notification.ts';
import { useCallback, useState, type ReactNode } from 'react';
import { currentLang } from '#kit/text/language.ts';
import { notificationCategory, notificationTitle } from './notificationKinds.ts';
import { notificationRoute } from './notificationRoute.ts';

/** Older lines have been read out long ago. */
const KEPT_LINES = 5;

interface Line {
  id: string;
  text: string;
}

/**
 * Tells by ear what the marks in the sidebar show: which chats elsewhere wait, are done or have failed.
 * The open one tells of itself. Returns how to tell, and the region that is read out.
 */
export function useSpokenNews(): [
  tell: (notification: Notification, path: string) => void,
  region: ReactNode,
] {
  const [lines, setLines] = useState<readonly Line[]>([]);

  const tell = useCallback((notification: Notification, path: string) => {
    const { notification_id: id, read_at, summary } = notification;
    if (read_at || notificationCategory(notification) === undefined) return;
    if (notificationRoute(notification) === path) return;
    const text = [notificationTitle(notification, currentLang()), summary?.trim()]
      .filter(Boolean)
      .join(': ');
    // The service may tell of one request twice.
    setLines((said) =>
      said.at(-1)?.text === text ? said : [...said, { id, text }].slice(-KEPT_LINES),
    );
  }, []);

  return [
    tell,
    // Below the interface it would make the window scroll.
    <div key="spoken" className="sr-only" role="log" style={{ top: 0 }}>
      {lines.map(({ id, text }) => (
        <p key={id}>{text}</p>
      ))}
    </div>,
  ];
}
