/*
 * Draws one group of notifications as a list item, with title, summary, age and a button to mark
 * it read. The row keeps no state: what it shows is worked out from the group's head and unread
 * ids, and presses go up to the list, whose new props redraw it.
 */
import { relativeTime } from '#app/sessions/index.ts';
import { useLang, useT } from '#kit/text/useT.ts';
import { classNames, Icon, IconButton } from '#kit/ui/index.ts';
import { notificationIcon, notificationTitle } from '../notificationKinds.ts';
import { desktopOnlyHint, rowRoute, type NotificationGroup } from './inboxRows.ts';
import { inboxTexts as texts } from './inboxTexts.ts';

export interface InboxRowProps {
  group: NotificationGroup;
  summary: string;
  /**
   * Handed down by the list, so that the ages in its rows are told by one clock.
   */
  nowMs: number;
  isLocked: boolean;
  onOpen: () => void;
  /**
   * Passes the pressed element, from which the list finds where the focus goes next.
   */
  onRead: (button: HTMLElement) => void;
}

/** One notification. A press anywhere on it opens what it is about. */
export function InboxRow({ group, summary, nowMs, isLocked, onOpen, onRead }: InboxRowProps) {
  const t = useT();
  const language = useLang();
  const { head, unreadIds } = group;
  // One unread id is enough to mark the whole group, even if its head has been read.
  const isUnread = unreadIds.length > 0;
  const title = notificationTitle(head, language);
  const hint = desktopOnlyHint(head);
  const canOpen = rowRoute(group) !== undefined;
  // The hidden word becomes part of the button's name, as in "Unread: Offline", since the dot is
  // kept from screen readers.
  const words = (
    <>
      {isUnread && <span className="sr-only">{t(texts.unreadMark)}</span>}
      {title}
    </>
  );
  return (
    <li className={classNames('nb-r', isUnread && 'un', !canOpen && 'na')}>
      <i className="nb-d" aria-hidden />
      <Icon name={notificationIcon(head)} />
      <span className="tx">
        {canOpen ? (
          <button type="button" className="nb-t cut" onClick={onOpen}>
            {words}
          </button>
        ) : (
          <b className="nb-t cut">{words}</b>
        )}
        {(summary || hint) && (
          <small>
            {summary && <span className="cut">{summary}</span>}
            {hint && <em>{t(hint)}</em>}
          </small>
        )}
      </span>
      <time dateTime={head.created_at} title={new Date(head.created_at).toLocaleString(language)}>
        {t(relativeTime(head.created_at, nowMs))}
      </time>
      {isUnread ? (
        <IconButton
          icon="check"
          size="sm"
          label={t(texts.markReadOf, { title })}
          data-tip={t(texts.markRead)}
          disabled={isLocked}
          onClick={({ currentTarget }) => onRead(currentTarget)}
        />
      ) : (
        <span className="nb-s" />
      )}
    </li>
  );
}
