/*
 * Serves a payment page for orders, a page for overdue renewals and a probe that answers with a
 * region's delay, all by GET. A request for an order first settles the order book, then either
 * shows buttons or carries out the `decision` that a pressed button put in the query, and leads
 * back to the app. Orders and subscriptions are in the state shared with the rest of the service;
 * only the portal ids are kept here, in memory.
 */
import { randomUUID } from 'node:crypto';
import { setTimeout as sleep } from 'node:timers/promises';
import { languageOf } from './http/answers.ts';
import { redirectTo, type Endpoint } from './http/endpoint.ts';
import { escapeHtml, signInPage } from './http/html.ts';
import { isFromOtherPage } from './http/origins.ts';
import type { Language } from './operation.ts';
import { subscriptions } from './operations/workspace.ts';
import { orders, type KeptOrder, type OrderBook } from './orders.ts';
import { PLANS } from './plans.ts';
import { REGIONS } from './regions.ts';
import type { ServiceState } from './state.ts';

const PAGE = '/console/payment';
const PORTAL_PAGE = '/console/payments';
const PROBE = '/dev/v1/probe/';
const LATE_MS = 60_000;

export interface PaymentOptions {
  state: ServiceState;
  book: OrderBook;
}

/**
 * The page that stands for the payment provider's. No money moves: whoever opens it plays what a
 * buyer may do, and how the payment arrives.
 */
export function createPayment({ state, book }: PaymentOptions) {
  // The address of a portal page carries only a random id; the workspace and the way back are
  // looked up here.
  const portals = new Map<string, { workspaceId: string; returnUrl?: string | undefined }>();

  // `cancel` has no line of its own: the order stays pending and can be paid later. Only the
  // address that leads back tells the app about it.
  function decide(order: KeptOrder, decision: string | null): void {
    if (decision === 'pay') book.pay(order);
    if (decision === 'pay_late') book.pay(order, LATE_MS);
    if (decision === 'close') book.close(order, 'canceled_by_user');
  }

  function answerOrder(request: Request, url: URL): Response {
    // Settling comes before the order is read, so that one whose time has run out is closed and
    // not paid, and a late payment that has arrived shows as paid.
    book.settle();
    const language = languageOf(request.headers);
    const query = url.searchParams;
    const order = orders(state).get(query.get('order') ?? '');
    if (!order) return endPage(texts.unknown, language);

    // A link on another site can't decide in the user's place.
    const decision = isFromOtherPage(request) ? null : query.get('decision');
    const back = order.return_url ?? ownInterface(request, url, order);
    // Pressing a button again, or reloading, ends here once the order is settled, so nothing is
    // paid twice.
    if (order.status !== 'pending') return endPage(stateText(order), language, backTo(order, back));
    // A late payment is on its way. Without buttons the order can't be paid again or closed in the
    // meantime.
    if (order.pay_at) return endPage(texts.underWay, language, backTo(order, back));
    if (!decision) return orderPage(order, language);

    decide(order, decision);
    if (back) return redirectTo(backTo(order, back, decision === 'cancel')!);
    // The order book stores a changed copy and leaves `order` as it was, so the new state has to
    // be read from the table.
    const now = orders(state).get(order.order_no)!;
    return endPage(now.pay_at ? texts.underWay : stateText(now), language);
  }

  /**
   * The interface gives a way back only on a secure address. When it has led here itself, it is on
   * this page's own origin.
   */
  function ownInterface(request: Request, { origin }: URL, order: KeptOrder): string | undefined {
    const isSameSite = request.headers.get('sec-fetch-site') === 'same-origin';
    // A pressed button also comes from this origin, so the way back is stored only when the page
    // is first opened. That also keeps the row unchanged on a request with a decision, where
    // `decide` copies the `order` read before and would lose a newer field.
    if (!isSameSite || new URL(request.url).searchParams.has('decision')) return undefined;
    const return_url = `${origin}/#/computer`;
    orders(state).set(order.order_no, { ...order, return_url });
    return return_url;
  }

  function answerPortal(request: Request, url: URL): Response {
    const language = languageOf(request.headers);
    const id = url.searchParams.get('portal') ?? '';
    const portal = portals.get(id);
    if (!portal) return endPage(texts.unknown, language);
    const row = subscriptions(state).get(portal.workspaceId);
    const isUnpaid = row?.plus?.state === 'past_due';
    // Only an overdue plan can be paid. Afterwards it is active, so a reload finds nothing due.
    if (url.searchParams.has('pay') && !isFromOtherPage(request) && row?.plus && isUnpaid) {
      const plus = { ...row.plus, state: 'active', runnable: true, grace_until: undefined };
      subscriptions(state).set(portal.workspaceId, { ...row, plus });
      return endPage(texts.paid, language, portal.returnUrl);
    }
    if (!isUnpaid) return endPage(texts.nothingDue, language, portal.returnUrl);
    // A form sent by GET replaces the whole query, so the portal's id has to travel in a hidden
    // field.
    const content = `<form>
      <input type="hidden" name="portal" value="${escapeHtml(id)}">
      <button name="pay" value="1">${texts.payDue[language]}</button>
    </form>`;
    return signInPage(texts.due[language], content, { language });
  }

  /** Answers as late as a region of that distance would. */
  async function answerProbe(geoId: string): Promise<Response> {
    const { probeMs } = REGIONS.find(({ geo_id }) => geo_id === geoId) ?? {};
    // An unknown region, or one without a delay, fails at once instead of answering fast.
    if (probeMs === undefined) return new Response(null, { status: 503 });
    await sleep(probeMs);
    // A cached answer would skip the wait, so the browser may not keep it.
    return new Response('ok', { headers: { 'cache-control': 'no-store' } });
  }

  // Undefined means that the request isn't for these pages. Other methods than GET are passed over
  // in the same way.
  const endpoint: Endpoint = (request, url) => {
    if (request.method !== 'GET') return undefined;
    if (url.pathname === PAGE) return answerOrder(request, url);
    if (url.pathname === PORTAL_PAGE) return answerPortal(request, url);
    // `/dev/v1/probe/us` leaves `us` as the region's id.
    if (url.pathname.startsWith(PROBE)) return answerProbe(url.pathname.slice(PROBE.length));
    return undefined;
  };

  return {
    endpoint,
    orderPage: (origin: string, orderNo: string): string => `${origin}${PAGE}?order=${orderNo}`,
    portalPage(origin: string, workspaceId: string, returnUrl?: string): string {
      const id = randomUUID();
      portals.set(id, { workspaceId, returnUrl });
      return `${origin}${PORTAL_PAGE}?portal=${id}`;
    },
  };
}

export type Payment = ReturnType<typeof createPayment>;

/** The address in the app that the page leads to, and what it tells there. */
function backTo(order: KeptOrder, address?: string, isCanceled = false): string | undefined {
  if (!address) return undefined;
  // Parsing the address puts the order number before the fragment: `?a=1#/computer` becomes
  // `?a=1&order_no=…#/computer`. `set` replaces a number that is already there.
  const url = new URL(address);
  url.searchParams.set('order_no', order.order_no);
  if (isCanceled) url.searchParams.set('pay', 'cancel');
  return url.href;
}

function orderPage(order: KeptOrder, language: Language): Response {
  const name = PLANS.find(({ plan_id }) => plan_id === order.plan_id)?.name ?? '';
  // 4900 cents give $49.00, and a missing amount gives $0.00.
  const price = `$${((order.amount_cents ?? 0) / 100).toFixed(2)}`;
  const button = (decision: keyof typeof DECISIONS, kind = '') =>
    `<button ${kind} name="decision" value="${decision}">${DECISIONS[decision][language]}</button>`;
  return signInPage(
    `${name} · ${price}`,
    `<p>${texts.forTrial[language]}</p>
    <form>
      <input type="hidden" name="order" value="${escapeHtml(order.order_no)}">
      ${button('pay')} ${button('pay_late')}
      ${button('cancel', 'class="quiet"')} ${button('close', 'class="quiet"')}
    </form>`,
    { language },
  );
}

function endPage(text: Text, language: Language, back?: string): Response {
  // Without an address there is no link, and the page just says that the user can go back.
  const link = back && `<a href="${escapeHtml(back)}">${texts.back[language]}</a>`;
  return signInPage(text[language], `<p>${link ?? texts.goBack[language]}</p>`, { language });
}

function stateText({ status, closed_reason }: KeptOrder): Text {
  if (status === 'paid') return texts.paid;
  if (status === 'refunded') return texts.refunded;
  if (status === 'pending') return texts.unpaid;
  // Every status not named above reads as closed. The reason matters only when a plan was already
  // there.
  return closed_reason === 'already_subscribed' ? texts.alreadySubscribed : texts.closed;
}

type Text = Record<Language, string>;

/**
 * The keys are what the buttons send and what `decide` compares with, so both must change
 * together.
 */
const DECISIONS = {
  pay: { zh: '付款', en: 'Pay' },
  pay_late: { zh: '60 秒后付款', en: 'Pay in 60 s' },
  cancel: { zh: '取消', en: 'Cancel' },
  close: { zh: '关闭订单', en: 'Close the order' },
};

/**
 * The payment tests compare the English words of `paid` and `closed` exactly.
 */
const texts = {
  forTrial: {
    zh: '这是试用的付款页，不会真的扣款。',
    en: 'This page is for trying out. No money moves.',
  },
  unknown: { zh: '没有这个付款', en: 'There is no such payment' },
  underWay: { zh: '付款正在路上', en: 'The payment is on its way' },
  paid: { zh: '已付款', en: 'Paid' },
  unpaid: { zh: '没有付款', en: 'Nothing was paid' },
  refunded: { zh: '这笔付款已退款', en: 'This payment was refunded' },
  closed: { zh: '订单已关闭，没有扣款', en: 'The order is closed. Nothing was charged' },
  alreadySubscribed: {
    zh: '已经有套餐了，这次没有扣款',
    en: 'There is a plan already. Nothing was charged',
  },
  due: { zh: '续费还没有付款', en: 'A renewal isn’t paid yet' },
  payDue: { zh: '换一种方式付款', en: 'Pay another way' },
  nothingDue: { zh: '没有要付的款项', en: 'Nothing is due' },
  back: { zh: '回到应用', en: 'Back to the app' },
  goBack: { zh: '可以回到应用了。', en: 'You can go back to the app.' },
};
