import type { CheckoutPort } from '@qd/core/platform/ports.ts';
import { withLinkFilter } from '#kit/page/safeUrl.ts';

/** Pays on a page that takes the place of the interface and leads back to it. */
export function createWebCheckout(
  location: Pick<Location, 'assign' | 'protocol' | 'origin' | 'pathname'>,
): CheckoutPort {
  return {
    open: withLinkFilter((url) => location.assign(url)),
    returnUrl(route) {
      if (location.protocol !== 'https:') return undefined;
      const path = route.startsWith('/') ? route : `/${route}`;
      return `${location.origin}${location.pathname}#${path}`;
    },
  };
}
