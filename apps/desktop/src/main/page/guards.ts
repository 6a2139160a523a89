import type { Page } from '@qd/shell/page.ts';
import type { Log } from '../log/fileLog.ts';
import { originForLog } from '../log/summary.ts';

const guarded = new WeakSet<Page>();

/** Call it for a page whose owner guards its navigations, before it loads anything. */
export function markGuarded(page: Page): void {
  guarded.add(page);
}

/**
 * Keeps a page where it is and alone. Every page gets this as soon as it exists, so that none is
 * free before its owner has set the real guards, or when it has no owner at all.
 */
export function installFallbackGuard(page: Page, log: Log): void {
  page.onWindowOpen(({ url }) => log(`[guard] 拒绝新窗口（${page.kind}）：${originForLog(url)}`));
  page.on('will-navigate', ({ url, prevent }) => {
    if (guarded.has(page) || url.startsWith('devtools:')) return;
    prevent();
    log(`[guard] 拦下未登记守卫的导航（${page.kind}）：${originForLog(url)}`);
  });
}
