import type { Page } from 'playwright';
import { expect, it, onTestFinished } from 'vitest';
import { openWebApp } from './openWebApp.ts';

/** Where in the settings something is changed, and what is pressed there, one after the other. */
const CHANGES: readonly (readonly [pane: string, ...presses: (string | RegExp)[]])[] = [
  ['account', 'Make default'],
  ['account', 'Disconnect'],
  ['account', 'Delete Team'],
  ['account', 'Switch sources when usage runs out', 'Turn on'],
  ['general', /^Default permission/, 'Approve for me'],
  ['general', /^Messages sent mid-turn/, 'Steer'],
  ['general', /^Auto-archive/, 'After 7 days'],
  ['library', 'Enable release-notes for Cloud tasks'],
  ['workspace', 'Admin access on cloud server'],
  ['wsvars', 'Delete LOG_LEVEL'],
  ['archived', 'Restore'],
];

it('shows in the settings what is so, though the answer to each change gets lost once', async () => {
  const app = await openWebApp({ withSamples: true });
  onTestFinished(app.close);
  const page = await app.signIn('/settings', { locale: 'en-US' });
  await page.getByRole('navigation', { name: 'Settings categories' }).waitFor();
  const lost = new Set<string>();
  await page.route('**/v1/**', async (route) => {
    const { 'idempotency-key': key } = route.request().headers();
    if (key === undefined || lost.has(key)) return route.continue();
    lost.add(key);
    await route.fetch();
    await route.abort();
  });

  const other = await app.signIn('/settings', { locale: 'en-US' });
  for (const [pane, ...presses] of CHANGES) {
    await page.goto(`${app.url}#/settings/${pane}`);
    const before = lost.size;
    for (const name of presses) {
      const open = page.locator('dialog[open], [role=menu], [role=listbox]');
      const place = (await open.count()) > 0 ? open.last() : paneOf(page);
      const [button, ...others] = (['button', 'switch', 'menuitemradio', 'option'] as const).map(
        (role) => place.getByRole(role, { name }),
      );
      await others
        .reduce((all, one) => all.or(one), button!)
        .first()
        .click();
    }
    const what = `${pane}: ${presses[0]}`;
    await expect.poll(() => lost.size, { message: what }).toBeGreaterThan(before);

    // As another window reads it anew.
    await other.goto(`${app.url}#/settings/${pane}`);
    await other.reload();
    await expect
      .poll(async () => (await controlsOf(page)) === (await controlsOf(other)), { message: what })
      .toBe(true);
    await expect.poll(() => page.getByRole('alert').count(), { message: what }).toBe(0);
  }
});

const paneOf = (page: Page) =>
  page.getByRole('region').filter({ has: page.getByRole('heading', { level: 1 }) });

/** What can be pressed there, and how each switch stands. */
function controlsOf(page: Page): Promise<string> {
  return paneOf(page).evaluate((pane) =>
    [...pane.querySelectorAll('button')]
      .map((one) => `${one.ariaChecked ?? ''} ${one.ariaLabel ?? one.textContent}`)
      .filter((text) => !text.includes('Dismiss'))
      .join('\n'),
  );
}
