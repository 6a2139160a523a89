import type { PlusSummary, SubscriptionDetail } from '@qd/contracts/billing.ts';

const EXTERNAL_POLL_MS = 5_000;

export interface ExternalWatchOptions {
  load: () => Promise<SubscriptionDetail>;
  onActivated: () => void;
  limitMs: number;
}

let stopRunning: (() => void) | undefined;

/**
 * Goes on looking for a payment after its view was closed. There is one such watch in the page; a
 * new one ends it. Returns its end.
 */
export function watchExternalPayment(options: ExternalWatchOptions): () => void {
  const { load, onActivated, limitMs } = options;
  stopExternalWatch();
  let isChecking = false;

  async function check(): Promise<void> {
    if (isChecking) return;
    isChecking = true;
    const detail = await load().catch(() => undefined);
    isChecking = false;
    if (stopRunning !== stop || !isPendingOrActive(detail?.plus)) return;
    stop();
    onActivated();
  }

  function stop(): void {
    clearInterval(interval);
    clearTimeout(end);
    window.removeEventListener('focus', onFocus);
    if (stopRunning === stop) stopRunning = undefined;
  }

  const onFocus = () => void check();
  const interval = setInterval(onFocus, EXTERNAL_POLL_MS);
  const end = setTimeout(stop, limitMs);
  window.addEventListener('focus', onFocus);
  stopRunning = stop;
  return stop;
}

export function stopExternalWatch(): void {
  stopRunning?.();
}

function isPendingOrActive(plus: PlusSummary | null | undefined): boolean {
  return ['pending', 'active', 'past_due', 'canceled_pending'].includes(plus?.state ?? '');
}
