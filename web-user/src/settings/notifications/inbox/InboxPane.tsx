/*
 * Draws the inbox: a bar with filter and actions, then the rows or whatever stands in their place.
 * The pane subscribes to the store once and hands its state down as props, so the bar and the list
 * draw from the same snapshot. Actions go back through the inbox from the context, and their
 * effect returns as new state. Reading a row also moves the focus, because the pressed button is
 * about to vanish.
 */
import { useMemo, useRef, useState } from 'react';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { useServiceNow } from '#app/useServiceNow.ts';
import { useStore } from '#app/useStore.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import {
  Button,
  disabledClickProps,
  Icon,
  IconButton,
  leaveRow,
  LoadingIndicator,
  PageTitle,
  SegmentedControl,
  useDelayedFlag,
  useToast,
} from '#kit/ui/index.ts';
import './inbox.css';
import type { InboxState } from './createInbox.ts';
import { useInbox } from './InboxProvider.tsx';
import { InboxRow } from './InboxRow.tsx';
import { groupNotifications, groupSummary } from './inboxRows.ts';
import { inboxTexts as texts } from './inboxTexts.ts';
import { useOpenNotification } from './useOpenNotification.ts';
import { useProjectNames } from './useProjectNames.ts';

/** Times are told by the minute. */
const CLOCK_MS = 60_000;
/** A list that comes sooner needs no word. */
const QUIET_MS = 300;

/** All that the service has told the user, with the way to each item. */
export function InboxPane() {
  const t = useT();
  const inbox = useInbox();
  const state = useStore(inbox);
  const { cursor, loading, busy, failed } = state;
  // Set by a press on the button alone, so its busy look doesn't follow other work of the inbox.
  const [isLoadingMore, setLoadingMore] = useState(false);

  async function loadMore(): Promise<void> {
    setLoadingMore(true);
    await inbox.more();
    setLoadingMore(false);
  }

  // A failure takes the place of the list even when the state still holds items, and it hides the
  // button for more. The bar stays, so the filter can be changed meanwhile.
  return (
    <>
      <PageTitle title={t(texts.title)} />
      <InboxBar {...state} />
      {failed ? (
        <div className="nb-none" role="alert">
          <Icon name="warnline" size={22} />
          <p>{t(texts.loadFailed)}</p>
          <Button size="sm" busy={busy} onClick={() => void inbox.refresh()}>
            {t(commonWords.retry)}
          </Button>
        </div>
      ) : (
        <InboxList {...state} />
      )}
      {!failed && cursor && !loading && (
        <Button className="nb-m" busy={isLoadingMore} onClick={() => void loadMore()}>
          {t(isLoadingMore ? commonWords.loadingEllipsis : commonWords.loadMore)}
        </Button>
      )}
    </>
  );
}

function InboxBar({ unread, onlyUnread, loading, busy, failed, markingAll }: InboxState) {
  const t = useT();
  const toast = useToast();
  const inbox = useInbox();
  const { navigate } = useSettingsEnv();

  // markRead resolves to false when the service refuses, and the provider has then shown its own
  // toast. Thanking the user without this test would contradict it.
  async function markAll(): Promise<void> {
    if (await inbox.markRead('all')) toast(t(texts.allMarked));
  }

  return (
    <div className="nb-b">
      <SegmentedControl
        label={t(texts.filter)}
        value={onlyUnread ? 'unread' : 'all'}
        options={[
          { value: 'all', label: t(commonWords.all) },
          {
            value: 'unread',
            label: unread > 0 ? t(texts.unreadCount, { n: unread }) : t(texts.unread),
          },
        ]}
        busy={busy && loading}
        onChange={(filter) => inbox.chooseFilter(filter === 'unread')}
      />
      <span className="sp" />
      <Button
        variant="ghost"
        {...disabledClickProps(
          unread === 0 || failed || loading || markingAll,
          () => void markAll(),
        )}
      >
        {t(texts.markAll)}
      </Button>
      <IconButton
        icon="settings"
        label={t(texts.settings)}
        onClick={() => navigate({ pane: 'general', anchor: 'notify' })}
      />
    </div>
  );
}

/**
 * The order of the cases matters: rows in hand are drawn even while loading, then comes the wait,
 * and the words for an empty list come last, when nothing more is on its way.
 */
function InboxList({ items, unread, cursor, loading, busy, onlyUnread }: InboxState) {
  const t = useT();
  const inbox = useInbox();
  const open = useOpenNotification();
  const list = useRef<HTMLUListElement>(null);
  const isSlow = useDelayedFlag(loading, QUIET_MS);
  const nowMs = useServiceNow(CLOCK_MS);

  // Under the unread filter a row leaves as soon as its item has read_at, without a new list. The
  // memo keeps the same array when just the clock ticks, so the groups aren't built again every
  // minute.
  const shown = useMemo(
    () => (onlyUnread ? items.filter(({ read_at }) => !read_at) : items),
    [items, onlyUnread],
  );
  const projectNames = useProjectNames(shown);
  const groups = useMemo(() => groupNotifications(shown), [shown]);

  /** The button goes with its work, and of the unread ones the whole row. The next such button goes on. */
  function read(ids: readonly string[], button: HTMLElement): void {
    // This matches the mark-as-read buttons, which are direct children of their row; the title
    // button lies deeper, in a span. Read rows have no such button and are skipped.
    const all = [...(list.current?.querySelectorAll<HTMLElement>('li > button') ?? [])];
    const title = button.closest('li')?.querySelector<HTMLElement>('button.nb-t');
    // With three unread rows, a press in the second (index 1) goes on to index 2. After the last
    // there is none: the row's own title takes the focus if it is a button, but not under the
    // unread filter, where the row itself goes.
    const next = all[all.indexOf(button) + 1] ?? (onlyUnread ? undefined : title);
    if (next) next.focus({ preventScroll: true });
    else leaveRow(button, list.current);
    // Comes after the focus has moved: once the state changes, the button may be gone and the
    // focus lost with it.
    void inbox.markRead(ids);
  }

  if (groups.length > 0) {
    return (
      <ul ref={list} className="nb" aria-label={t(texts.list)} tabIndex={-1}>
        {groups.map((group) => (
          <InboxRow
            key={group.head.notification_id}
            group={group}
            summary={groupSummary(group, projectNames)}
            nowMs={nowMs}
            isLocked={busy && loading}
            onOpen={() => void open(group)}
            onRead={(button) => read(group.unreadIds, button)}
          />
        ))}
      </ul>
    );
  }
  if (loading) {
    return (
      isSlow && (
        <div className="nb-none">
          <LoadingIndicator label={t(texts.loading)} />
        </div>
      )
    );
  }
  // With 50 items loaded and read, a cursor and 70 still unread, older pages hold the rest, so the
  // text speaks of the loaded ones and doesn't claim that nothing is unread.
  const hasOlder = cursor !== undefined && unread > 0;
  const unreadText = hasOlder ? texts.allLoadedRead : texts.noUnread;
  return (
    <div className="nb-none">
      <Icon name="bell" size={22} />
      <p>{t(onlyUnread ? unreadText : texts.none)}</p>
    </div>
  );
}
