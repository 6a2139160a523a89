const MAX_LENGTH = 4096;

/**
 * Whether a text is the address at which a browser sign-in ends. It always leads to this computer,
 * where nobody answers, so the user brings it here by hand.
 */
export function isCallbackUrl(text: string): boolean {
  const address = text.trim();
  if (address.length > MAX_LENGTH) return false;
  if (!/^http:\/\/(?:localhost|127\.0\.0\.1):1455\/auth\/callback(?:\?|$)/.test(address)) {
    return false;
  }
  const query = URL.parse(address)?.searchParams;
  return Boolean(query?.get('code') && query.get('state'));
}
