import { randomInt } from 'node:crypto';

/**
 * Where a test's sites begin. Other tests start sites, too, and would take the port of one that has
 * just ended.
 */
export function ownSitePort(): number {
  return randomInt(20_000, 30_000);
}
