/** Whether the app's link opener may have an address that `safeUrl` let through. */
export function isOpenableUrl(url: string): boolean {
  return /^(?:https?|mailto):/i.test(url.trim());
}
