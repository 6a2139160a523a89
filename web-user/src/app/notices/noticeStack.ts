import { classifyError, type NoticeClass, type WayOn } from './errorCatalog.ts';
import { noticeKey, type ErrorNotice } from './errorNotice.ts';

/** What the buttons of a notice do. A button without its handler isn't shown. */
export interface NoticeHandlers {
  /** Runs the failed operation again, and fails when it does. */
  retry?: () => Promise<unknown>;
  /** By default the app's own ways on. */
  act?: (action: WayOn) => void;
}

export interface NoticeItem {
  id: string;
  key: string;
  /**
   *   failed ──retry──→ busy ──it works──→ ok ──after a moment──→ gone
   *      ↑───it fails────┘
   */
  state: 'failed' | 'busy' | 'ok';
  /** The failure as it was last reported. */
  notice: ErrorNotice;
  /** Stays what it was at first. */
  look: NoticeClass;
  handlers: NoticeHandlers;
  /** How often it has occurred. */
  count: number;
  /** The last time, in epoch milliseconds. */
  at: number;
  /** What the card is to show of its latest change. */
  effect?: 'in' | 'bump' | 'shake' | 'out';
  /** Seconds until it is tried again. */
  left?: number;
  /** The details are shown. */
  raw?: boolean;
}

/** The notices of one page, the latest last. */
export interface NoticeStack {
  items: readonly NoticeItem[];
  /** Shown as a list; otherwise several lie on top of each other. */
  open: boolean;
}

export const EMPTY_STACK: NoticeStack = { items: [], open: false };

export type NoticeAction =
  | { type: 'push'; id: string; notice: ErrorNotice; handlers?: NoticeHandlers; now: number }
  | { type: 'retryFail'; id: string; now: number }
  | { type: 'retry' | 'retryOk' | 'tick' | 'raw' | 'leave' | 'remove'; id: string }
  /** The user has gone on from what failed in this operation. */
  | { type: 'outdate'; source: string }
  | { type: 'open'; open: boolean }
  | { type: 'clear' };

export function noticeReducer(stack: NoticeStack, action: NoticeAction): NoticeStack {
  switch (action.type) {
    case 'push':
      return pushNotice(stack, action);
    case 'retry':
      return changeItem(stack, action.id, { state: 'busy', effect: undefined });
    case 'retryOk':
      return changeItem(stack, action.id, { state: 'ok', effect: undefined });
    case 'retryFail':
      return changeItem(stack, action.id, ({ count, look }) => ({
        state: 'failed',
        count: count + 1,
        at: action.now,
        effect: 'shake',
        left: look.count,
      }));
    case 'tick':
      return changeItem(stack, action.id, ({ left = 0 }) => ({ left: Math.max(0, left - 1) }));
    case 'raw':
      return changeItem(stack, action.id, ({ raw }) => ({ raw: !raw }));
    case 'leave':
      return changeItem(stack, action.id, { effect: 'out' });
    case 'remove':
      return keepItems(stack, ({ id }) => id !== action.id);
    case 'outdate':
      return keepItems(stack, ({ notice }) => notice.source !== action.source);
    case 'open':
      return { ...stack, open: action.open };
    case 'clear':
      return EMPTY_STACK;
  }
}

/** A failure that is there already moves to the end and counts one more. */
function pushNotice(
  stack: NoticeStack,
  { id, notice, handlers, now }: Extract<NoticeAction, { type: 'push' }>,
): NoticeStack {
  const key = noticeKey(notice);
  const known = stack.items.find((item) => item.key === key && item.state !== 'ok');
  if (known) {
    const repeated: NoticeItem = {
      ...known,
      notice,
      handlers: handlers ?? known.handlers,
      count: known.count + 1,
      at: now,
      effect: 'bump',
    };
    return { ...stack, items: [...stack.items.filter((item) => item !== known), repeated] };
  }

  const look = classifyError(notice);
  const item: NoticeItem = {
    id,
    key,
    state: 'failed',
    notice,
    look,
    handlers: handlers ?? {},
    count: 1,
    at: now,
    effect: 'in',
    left: look.count,
  };
  return { ...stack, items: [...stack.items, item] };
}

function keepItems(stack: NoticeStack, isKept: (item: NoticeItem) => boolean): NoticeStack {
  const items = stack.items.filter(isKept);
  if (items.length === stack.items.length) return stack;
  return { items, open: stack.open && items.length > 1 };
}

function changeItem(
  stack: NoticeStack,
  id: string,
  change: Partial<NoticeItem> | ((item: NoticeItem) => Partial<NoticeItem>),
): NoticeStack {
  if (!stack.items.some((item) => item.id === id)) return stack;
  const items = stack.items.map((item) =>
    item.id === id ? { ...item, ...(typeof change === 'function' ? change(item) : change) } : item,
  );
  return { ...stack, items };
}

/** How many cards show behind the one on top of a folded stack. */
export function deckDepth(itemCount: number): number {
  return Math.min(2, Math.max(0, itemCount - 1));
}
