import type { Notification } from '@qd/contracts/notification.ts';
import { currentLang } from '#kit/text/language.ts';
import { announce } from '#kit/ui/index.ts';
import { notificationCategory, notificationTitle } from './notificationKinds.ts';
import { notificationRoute } from './notificationRoute.ts';

/**
 * Tells by ear what the marks in the sidebar show: which chats elsewhere wait, are done or have failed.
 * The open one, at `path`, tells of itself.
 */
export function sayNotification(notification: Notification, path: string): void {
  const { read_at, summary } = notification;
  if (read_at || notificationCategory(notification) === undefined) return;
  if (notificationRoute(notification) === path) return;
  const title = notificationTitle(notification, currentLang());
  announce([title, summary?.trim()].filter(Boolean).join(': '));
}
