import type { Page } from 'playwright';
import { expect, it, onTestFinished, vi } from 'vitest';
import { openWebApp } from './openWebApp.ts';

/** What is pressed, or typed into the field that has opened. */
type Step = string | RegExp | { type: string };

/**
 * All that a press or a new name changes in the settings, and on the page of the cloud server, to which they
 * lead. What a form adds has a key of its own: see `useForm`.
 */
const CHANGES: readonly (readonly [pane: string, ...changes: Step[][]])[] = [
  [
    'settings/account',
    ['Edit', { type: 'Mei' }, 'Save'],
    [/^AI assistant/, 'GPT-6.1 Sol'],
    ['Make default'],
    ['Rename Work', { type: 'Office' }, 'Save'],
    ['Disconnect'],
    ['Edit Plus', 'Remove gpt-5.5-mini', 'Save'],
    ['Delete Team'],
    ['Switch sources when usage runs out', 'Turn on'],
  ],
  [
    'settings/general',
    [/^Default permission/, 'Approve for me'],
    [/^Messages sent mid-turn/, 'Steer'],
    [/^Auto-archive/, 'After 7 days'],
  ],
  ['settings/library?anchor=m_cloud', ['Stop syncing']],
  ['settings/inbox', ['Mark all read']],
  [
    'settings/connectors',
    ['Manage', 'Push branches', 'Done'],
    ['Manage', 'Disconnect', 'Disconnect'],
  ],
  [
    'settings/library',
    ['Enable release-notes for Cloud tasks'],
    ['Manage release-notes', 'Stop sharing', 'Stop sharing'],
    [/^MCP/, /^Manage/, 'Edit configuration', 'Delete', /^Plugins/],
  ],
  ['settings/workspace', ['Edit', { type: 'Tea' }, 'Save'], ['Admin access on cloud server']],
  [
    'settings/machines',
    ['Build server', 'Rename', { type: 'Builder' }, 'Save'],
    ['Remove device', 'Remove device'],
  ],
  ['settings/wsvars', ['Delete LOG_LEVEL']],
  ['settings/archived', ['Restore'], ['Delete permanently']],
  ['computer', ['Cancel renewal', 'Cancel renewal']],
  ['computer', ['Resume renewal']],
];

it('shows in the settings what is so, though the answer to each change gets lost once', async () => {
  const app = await openWebApp({ withSamples: true });
  onTestFinished(app.close);
  app.service.switches.notify({ kind: 'alert' });
  const page = await app.signIn('/settings', { locale: 'en-US' });
  page.on('dialog', (dialog) => dialog.accept());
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
  for (const [pane, ...changes] of CHANGES) {
    await page.goto(`${app.url}#/${pane}`);
    for (const [index, steps] of changes.entries()) {
      const message = `${pane}: change ${index + 1}`;
      const before = lost.size;
      for (const step of steps) await take(page, step);
      await expect.poll(() => lost.size, { message }).toBeGreaterThan(before);
      await expect.poll(() => openOn(page).count(), { message }).toBe(0);
    }

    // As another window reads it anew.
    await other.goto(`${app.url}#/${pane}`);
    await other.reload();
    await vi.waitFor(async () => expect(await controlsOf(page)).toBe(await controlsOf(other)));
    await expect.poll(() => page.getByRole('alert').count(), { message: pane }).toBe(0);
  }
});

async function take(page: Page, step: Step): Promise<void> {
  if (typeof step === 'object' && 'type' in step) {
    return openOn(page).getByRole('textbox').fill(step.type);
  }
  const place = openOn(page).or(paneOf(page)).last();
  const [button, ...others] = (['button', 'switch', 'tab', 'menuitemradio', 'option'] as const).map(
    (role) => place.getByRole(role, { name: step }),
  );
  return others
    .reduce((all, one) => all.or(one), button!)
    .first()
    .click();
}

const openOn = (page: Page) => page.locator('dialog[open], [role=menu], [role=listbox]');
const paneOf = (page: Page) =>
  page.getByRole('main').filter({ has: page.getByRole('heading', { level: 1 }) });

/** What can be pressed there, and how each switch stands. */
function controlsOf(page: Page): Promise<string> {
  return paneOf(page).evaluate((pane) =>
    [...pane.querySelectorAll('button')]
      .map((one) => `${one.ariaChecked ?? ''} ${one.ariaLabel ?? one.textContent}`)
      .filter((text) => !text.includes('Dismiss'))
      .join('\n'),
  );
}
