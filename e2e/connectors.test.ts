/*
 * Connects accounts through an authorization page and checks what the app says of each outcome. In
 * the desktop app, a press opens an address, a separate browser decides there, and the link that
 * leads back is handed to a second process of the app. The web app has a popup in place of that
 * round trip. The desktop tests share one app, service and browser, so the grants are emptied
 * before each test.
 */
import { fork } from 'node:child_process';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { startLocalService } from '@qd/local-service';
import { chromium } from 'playwright';
import { beforeAll, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { chromiumOptions } from '../tools/chromium.ts';
import type { AppContext } from './desktop-app/main.ts';
import { signIn } from './desktop-app/signIn.ts';
import { openWebApp } from './openWebApp.ts';
import { startRemoteApp } from './remote-app/start.ts';

const PROGRAM = path.join(import.meta.dirname, 'desktop-app/main.ts');
const FINISH_MS = 5 * 60_000;

/** The app, and the system browser beside it. */
async function openApp() {
  // How far the service's clock runs ahead. The service reads it at each call of now, so a change
  // takes effect at once, and it is never set back between tests.
  let aheadMs = 0;
  const service = await startLocalService({
    ...{ withSamples: true, appScheme: 'tolvenar', log: () => {} },
    now: () => Date.now() + aheadMs,
  });
  const userData = await mkdtemp(path.join(tmpdir(), 'qd-connectors-'));
  const env = { QD_LOCAL_SERVICE: service.url, LC_ALL: 'en_US.UTF-8' };
  const browser = await chromium.launch(chromiumOptions);
  const app = await startRemoteApp<AppContext>({ program: PROGRAM, args: [userData], env });
  await signIn(app, browser);

  return {
    async close(): Promise<void> {
      // The app and the browser end first, since both use the service, and the app also uses the
      // folder that is removed.
      await Promise.all([app.stop(), browser.close()]);
      await Promise.all([service.close(), rm(userData, { recursive: true, force: true })]);
    },
    disconnectAll(): void {
      for (const id of ['con_github', 'con_github_old', 'con_gmail', 'con_notion']) {
        service.switches.put({ table: 'connector-grants', id, row: {} });
      }
    },
    goTo: (route: string) => app.evaluate(`location.hash = '#${route}'`),
    /** Presses the button with this label, in the row or dialog that has this text. */
    press: (label: string, inside = '') =>
      vi.waitFor(async () => {
        // Takes the last button that matches. An aria-label counts before the text, and a button
        // outside any dialog or row is judged by the text of the whole page. With no match, the
        // click on undefined throws, and waitFor tries again until the button is there and
        // enabled.
        const find = `[...document.querySelectorAll('button')].findLast((button) =>
          (button.ariaLabel ?? button.textContent) === ${JSON.stringify(label)} && !button.disabled &&
          (button.closest('dialog, .srow') ?? document.body).textContent.includes(${JSON.stringify(inside)}))`;
        await app.evaluate(`${find}.click()`);
      }),
    see: (text: string) =>
      vi.waitFor(async () => expect(await app.evaluate('document.body.innerText')).toContain(text)),
    /** Decides on the page that the app has opened. Gives the link that leads back. */
    decide: async (decision: string): Promise<string> => {
      // Taking the addresses out of the list leaves none for the next decision to pick up by
      // mistake. While the list is empty this gives undefined, and the wait goes on.
      const address = await vi.waitUntil(
        async () => (await app.run((context) => context.opened.splice(0)))[0],
      );
      const page = await browser.newPage();
      await page.goto(address);
      await page.getByRole('button', { name: decision, exact: true }).click();
      // The link is read and not clicked, so a test can let time pass before it is followed.
      const link = await page.getByRole('link', { name: 'Open the app' }).getAttribute('href');
      await page.close();
      return link!;
    },
    /** As the system does with a link: it starts the app once more. */
    follow: async (link: string): Promise<void> => {
      // Has the same user data folder as the running app, with the link as one more argument. The
      // empty execArgv keeps the test runner's own Node flags from being passed on, as fork would
      // do by default.
      const second = fork(PROGRAM, [userData, link], {
        env: { ...process.env, ...env },
        execArgv: [],
      });
      // A process ended by a signal gives null here, which fails as well.
      expect(await new Promise((resolve) => second.on('exit', resolve))).toBe(0);
    },
    letExpire: () => {
      aheadMs += FINISH_MS;
    },
  };
}

let app: Awaited<ReturnType<typeof openApp>>;
beforeAll(async () => {
  app = await openApp();
  // Vitest runs the returned function once the tests of this file are over.
  return () => app.close();
});
beforeEach(() => app.disconnectAll());

it('connects each kind of account through the system browser and back, and disconnects it', async () => {
  const { goTo, press, see, decide, follow, letExpire } = app;
  /** What comes of a link may show for a moment only, while the second process still ends. */
  const followTo = (text: string, link: string) => Promise.all([follow(link), see(text)]);

  await goTo('/settings/connectors');
  // Each account is declined, then allowed too late, then allowed in time, all without leaving the
  // settings page.
  for (const name of ['GitHub', 'Gmail']) {
    await press('Connect', name);
    if (name === 'Gmail') await press('Authorize with Google');
    await followTo('Authorization not completed', await decide('Decline'));

    const again = name === 'Gmail' ? 'Open again' : 'Try again';
    await press(again);
    const link = await decide('Allow');
    // Between the decision and the link: the service's clock goes five minutes ahead, so the link
    // is too old when it arrives.
    letExpire();
    await followTo('The authorization token is invalid or expired', link);

    await press(again);
    await followTo(`Connected ${name} · `, await decide('Allow'));
    await press('Manage', name);
    await press('Disconnect', name);
    // The question's text makes this press wait for the confirmation.
    await press('Disconnect', `Disconnect ${name}?`);
    await see(`Disconnected ${name}`);
  }

  await press('Connect', 'Notion');
  await followTo(
    'Couldn’t connect Notion: You cancelled on the authorization page.',
    await decide('Decline'),
  );
  await press('Connect', 'Notion');
  await followTo('Connected Notion · ', await decide('Allow'));
  await press('Manage', 'Notion');
  await press('Disconnect', 'Notion');
  await press('Disconnect', 'Disconnect Notion?');
  await see('Disconnected Notion');
});

it('goes on with the new project for which GitHub was connected', async () => {
  const { goTo, press, see, decide, follow } = app;
  await goTo('/');
  await press('New cloud project');
  await press('Go to Connectors');
  await press('Connect', 'GitHub');
  await follow(await decide('Allow'));
  await see('Import from GitHub');
});

it('hears in the browser how the authorization in another tab ended', async () => {
  const web = await openWebApp({ withSamples: true });
  onTestFinished(() => web.close());
  // The reset before each test reaches the shared desktop app's service alone, so this one has its
  // grant emptied here.
  web.service.switches.put({ table: 'connector-grants', id: 'con_notion', row: {} });
  const page = await web.signIn('/settings/connectors');
  const row = page.locator('.srow', { hasText: 'Notion' });
  const decide = async (decision: string) => {
    // Waits from before the click, or a popup that opens at once could be missed.
    const opened = page.waitForEvent('popup');
    await row.getByRole('button', { name: 'Connect' }).click();
    await (await opened).getByRole('button', { name: decision, exact: true }).click();
  };
  await decide('Decline');
  await page
    .getByText('Couldn’t connect Notion: You cancelled on the authorization page.')
    .waitFor();
  await decide('Allow');
  await page.getByText('Connected Notion · ').waitFor();
});
