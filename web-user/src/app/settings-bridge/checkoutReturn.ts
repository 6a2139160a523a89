import type { CheckoutPort } from '@qd/core/platform/ports.ts';

/** How a checkout is opened, and where it leads back to. */
export interface CheckoutReturn {
  redirect: (url: string) => void;
  returnUrl?: string;
  /** From the page where a subscription is managed. */
  portalReturnUrl?: string;
}

/** Both ways lead back to the cloud server, which is what is paid for. */
export function checkoutReturn({ open, returnUrl }: CheckoutPort): CheckoutReturn {
  const url = returnUrl('/computer');
  return { redirect: open, ...(url && { returnUrl: url, portalReturnUrl: url }) };
}
