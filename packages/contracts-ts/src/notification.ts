/** What the service tells a user: in the inbox, and pushed as the user event `notify.created`. */
export interface Notification {
  notification_id: string;
  /** How it is delivered. Clients of this kind read `web` alone. */
  channel: string;
  kind: NotificationKind;
  /** What it is about: a type, a colon and an id, as in `session:s-1`. */
  ref?: string;
  /** Of a list in the language of the request, of a push in Chinese. */
  title?: string;
  summary?: string;
  /** A push carries the English texts too. */
  title_en?: string;
  summary_en?: string;
  project_id?: string;
  workspace_id?: string;
  created_at: string;
  /** Absent until it was read. */
  read_at?: string;
}

export const NOTIFICATION_KINDS = [
  'session_completed',
  'schedule_completed',
  'approval',
  'question',
  'takeover_required',
  'sync_conflict',
  'session_failed',
  'session_interrupted',
  'schedule_failed',
  'schedule_paused',
  'repair_result',
  'env_missing',
  'handoff_failed',
  'desktop_traffic',
  'environment_ready',
  'expiring',
  'retention_expiring',
  'subscription',
  'usage_threshold',
  'alert',
] as const;
/** A service that is newer than its client may send others. */
export type NotificationKind = (typeof NOTIFICATION_KINDS)[number] | (string & {});

export interface ListNotificationsRequest {
  channel?: string;
  unread_only?: boolean;
  /** Only what is newer than this notification. */
  after?: string;
  cursor?: string;
  limit?: number;
}

export interface ListNotificationsResponse {
  /** The newest first. */
  items: Notification[];
  /** `next_cursor` is absent on the last page. */
  page?: { next_cursor?: string };
  /** Of the user, not of this page. */
  unread_count: number;
}

export type MarkNotificationsReadRequest = { notification_ids: string[] } | { all: true };

export interface MarkNotificationsReadResponse {
  unread_count: number;
}

/** The payload of the user event `notify.read`: what was read, on whichever device. */
export interface NotificationReadEvent {
  notification_ids?: string[];
  all?: boolean;
  /** All that are about this. */
  ref?: string;
  read_at: string;
  unread_count: number;
}
