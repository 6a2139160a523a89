/** What the payment page says in the address that it leads back to. */
export interface CheckoutResult {
  orderNo: string;
  /** The user gave up there. The payment may have gone through all the same. */
  canceled: boolean;
}

export function parseCheckoutReturn(query: string): CheckoutResult | null {
  const params = new URLSearchParams(query);
  const orderNo = params.get('order_no');
  return orderNo ? { orderNo, canceled: params.get('pay') === 'cancel' } : null;
}

/** Takes it out of the page's address, so that neither a reload nor a later visit says it again. */
export function forgetCheckoutReturn(): void {
  const { href, search } = window.location;
  if (!parseCheckoutReturn(search)) return;
  try {
    window.history.replaceState(window.history.state, '', stripCheckoutQuery(href));
  } catch {
    // The address stays as it is.
  }
}

/** The address without it. */
export function stripCheckoutQuery(address: string): string {
  const [, path = '', query = '', anchor = ''] = /^([^?#]*)(\?[^#]*)?(#.*)?$/s.exec(address) ?? [];
  const kept = query
    .slice(1)
    .split('&')
    .filter((pair) => pair && !/^(order_no|pay)(=|$)/.test(pair));
  return `${path}${kept.length > 0 ? `?${kept.join('&')}` : ''}${anchor}`;
}
