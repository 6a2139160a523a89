/**
 * Begins what the page waits for as soon as its scripts run: while these are still compiled, its own
 * thread has nothing to do.
 */
export function headStart(): void {
  // Starts the browser's database, which the interface reads before it draws.
  indexedDB.databases().catch(() => {});
  // Elements tell only on the way down that they have loaded.
  document.addEventListener('load', findFonts, { capture: true });
}

/** The system's fonts are slow to find, and the interface's own isn't even fetched before its first use. */
function findFonts(): void {
  const styles = [...document.querySelectorAll<HTMLLinkElement>('link[rel="stylesheet"]')];
  if (!document.body || styles.length === 0 || styles.some(({ sheet }) => !sheet)) return;
  document.removeEventListener('load', findFonts, { capture: true });

  const sample = document.createElement('p');
  sample.textContent = 'Aa 永';
  sample.style.cssText = 'position:absolute;visibility:hidden';
  document.body.append(sample);
  sample.getBoundingClientRect();
  sample.remove();
}
