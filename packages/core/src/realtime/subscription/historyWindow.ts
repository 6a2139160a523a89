import type { PersistedEvent } from '@qd/contracts/events.ts';
import type { FetchMessagesResponse, HistoryWindowRequest } from '@qd/contracts/realtime.ts';
import type { Cooldown } from './cooldown.ts';

/** How much of a session's history is loaded. */
export interface HistoryWindowInfo {
  /** The lowest seq loaded; null when history is loaded from the start. */
  readonly minSeq: number | null;
  readonly hasMoreBefore: boolean;
  /** What is loaded begins in the middle of an agent's turn. */
  readonly cutMidTurn: boolean;
}

export type LoadedWindow = Pick<HistoryWindowInfo, 'minSeq' | 'hasMoreBefore'>;

export interface OlderPage {
  /** How many events came. */
  delivered: number;
  hasMoreBefore: boolean;
}

export interface HistoryWindowOptions {
  /** A window kept from before, to go on paging from. */
  window?: LoadedWindow;
  /** Absent when history can only be read forward. */
  fetchWindow?: (request: HistoryWindowRequest) => Promise<FetchMessagesResponse>;
  cooldown: Cooldown;
  onOlder: (events: PersistedEvent[], info: HistoryWindowInfo) => void;
  /** The session is no longer subscribed. */
  isStopped: () => boolean;
}

/** Pages back through a session's history, from the window that was loaded first. */
export interface HistoryWindow {
  readonly loaded: LoadedWindow;
  /** Notes a tail window; returns its events in order and the highest seq that it covers. */
  begin: (page: FetchMessagesResponse) => {
    events: PersistedEvent[];
    topSeq: number;
    info: HistoryWindowInfo;
  };
  /** Loads one page; callers at the same time share it. Rejects when the request fails. */
  loadOlder: () => Promise<OlderPage>;
  /** Whether history then reaches down to the seq. */
  loadOlderUntil: (seq: number) => Promise<boolean>;
}

export function createHistoryWindow(options: HistoryWindowOptions): HistoryWindow {
  const { fetchWindow, cooldown, onOlder, isStopped } = options;
  let minSeq = options.window?.minSeq ?? null;
  let hasMoreBefore = minSeq !== null && (options.window?.hasMoreBefore ?? false);
  let loading: Promise<OlderPage> | undefined;

  function begin(page: FetchMessagesResponse) {
    const events = inOrder(page.messages);
    const coveredSeq = page.window_max_seq ?? page.max_seq ?? 0;
    const topSeq = Math.max(coveredSeq, events.at(-1)?.seq ?? 0);
    minSeq = lowest(page.min_seq, events[0]?.seq);
    hasMoreBefore = minSeq !== null && page.has_more_before === true;
    return { events, topSeq, info: infoOf(page) };
  }

  function loadOlder(): Promise<OlderPage> {
    if (!fetchWindow || !hasMoreBefore || minSeq === null) {
      return Promise.resolve({ delivered: 0, hasMoreBefore: false });
    }
    loading ??= loadBefore(minSeq, fetchWindow).finally(() => {
      loading = undefined;
    });
    return loading;
  }

  async function loadBefore(
    cursor: number,
    fetchPage: NonNullable<typeof fetchWindow>,
  ): Promise<OlderPage> {
    await cooldown.wait();
    if (isStopped()) return { delivered: 0, hasMoreBefore: false };

    let page: FetchMessagesResponse;
    try {
      page = await fetchPage({ before_seq: cursor });
    } catch (error) {
      cooldown.note(error);
      throw error;
    }
    if (isStopped() || minSeq !== cursor) return { delivered: 0, hasMoreBefore };

    // Without this field the service cannot page back, and the page is one from the start.
    const isOlderPage = page.has_more_before !== undefined;
    const events = isOlderPage ? inOrder(page.messages.filter(({ seq }) => seq < cursor)) : [];
    const pageMinSeq = isOlderPage && isBelow(page.min_seq, cursor) ? page.min_seq : undefined;
    const bottom = lowest(pageMinSeq, events[0]?.seq);
    // The page's own bottom is the next cursor: the seq below it may not exist.
    minSeq = bottom ?? cursor;
    hasMoreBefore = bottom !== null && page.has_more_before === true;
    onOlder(events, infoOf(page));
    return { delivered: events.length, hasMoreBefore };
  }

  async function loadOlderUntil(seq: number): Promise<boolean> {
    while (!isStopped()) {
      const before = minSeq;
      if (before === null || before <= seq) return true;
      if (!hasMoreBefore) return false;
      await loadOlder();
      if (minSeq === before) return false;
    }
    return false;
  }

  function infoOf(page: FetchMessagesResponse): HistoryWindowInfo {
    return { minSeq, hasMoreBefore, cutMidTurn: page.cut_mid_turn ?? false };
  }

  return {
    get loaded() {
      return { minSeq, hasMoreBefore };
    },
    begin,
    loadOlder,
    loadOlderUntil,
  };
}

function inOrder(events: readonly PersistedEvent[]): PersistedEvent[] {
  return events.toSorted((a, b) => a.seq - b.seq);
}

function isBelow(seq: number | undefined, cursor: number): boolean {
  return seq !== undefined && seq < cursor;
}

function lowest(a: number | undefined, b: number | undefined): number | null {
  if (a === undefined || b === undefined) return a ?? b ?? null;
  return Math.min(a, b);
}
