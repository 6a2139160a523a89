/** Epoch milliseconds of an ISO time. Nothing when the text is missing or unreadable. */
export function parseTimeMs(text: string | undefined): number | undefined {
  const ms = Date.parse(text ?? '');
  return Number.isNaN(ms) ? undefined : ms;
}
