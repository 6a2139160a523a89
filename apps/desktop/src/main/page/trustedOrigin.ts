import { APP_ORIGIN, isSameOrigin, originOf } from '@qd/shell/origin.ts';

/**
 * Whether an address belongs to the packaged interface, or to the page that test mode shows in its
 * place. The service's answers below `/api/` don't. For an origin alone, append a slash.
 */
export function isTrustedOrigin(url: string, testUrl?: string): boolean {
  if (url.startsWith(`${APP_ORIGIN}/`)) return !url.startsWith(`${APP_ORIGIN}/api/`);
  return testUrl !== undefined && isSameOrigin(originOf(url), originOf(testUrl));
}
