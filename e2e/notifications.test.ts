import { startLocalService, type LocalService } from '@qd/local-service';
import { createTestClient } from '@qd/local-service/testing/client.ts';
import { hasMessageBus, startLinuxDesktop } from '@qd/shell/testing/linuxDesktop.ts';
import { expect, it, onTestFinished, vi } from 'vitest';
import { makeHome } from '../apps/cloud-helper/src/testing/startProgram.ts';
import { openApp } from './desktop-app/openApp.ts';
import { openWebApp, signInAddress } from './openWebApp.ts';

const FIRST_LIST = 'Account: Lin Mei, 1 unread notification';

/** Lets the page tell when the first list is there. Only what comes later is news. */
const beginList = ({ switches }: LocalService) => switches.notify({ kind: 'alert' });

/** What the user asks of an agent, and what they are told. */
const CHATS = [
  ['Hello', 'Task completed'],
  ['#permission', 'Approval needed'],
  ['#question', 'Input needed'],
  ['#desktop', 'Action needed'],
  ['#endings', 'Task interrupted'],
  ['#limit', 'Task failed'],
] as const;

/** The commands of scheduled tasks, one run after the other. */
const RUNS = [
  ['true', 'Scheduled task completed'],
  ['false', 'Scheduled task failed'],
  ['true', 'Scheduled task completed'],
  ['false', 'Scheduled task failed'],
  ['false', 'Schedule paused'],
] as const;

it.skipIf(process.platform !== 'linux' || !hasMessageBus())(
  'reaches whoever has closed the window, and each click leads to the item',
  async () => {
    const service = await startLocalService({ withSamples: true, pace: 0, log: () => {} });
    onTestFinished(() => service.close());
    beginList(service);
    const { home } = await makeHome();
    const desktop = await startLinuxDesktop();
    onTestFinished(desktop.close);
    const client = await createTestClient(service);
    const env = { DBUS_SESSION_BUS_ADDRESS: desktop.address };
    const { evaluate, run } = await openApp(service, home, env);
    const see = (expression: string, value: unknown) =>
      vi.waitFor(async () => expect(await evaluate(expression)).toEqual(value));
    const seePage = (hash: string) =>
      see('[document.visibilityState, location.hash]', ['visible', hash]);

    /** Closes the window and does something. Gives what the system shows of it. */
    async function hearInTray(title: string, act: () => Promise<unknown>) {
      await run(({ windows }) => windows[0]!.close());
      await see('document.visibilityState', 'hidden');
      const before = desktop.shown.length;
      await act();
      const find = () => desktop.shown.slice(before).find((one) => one.title === title);
      return vi.waitUntil(find);
    }

    await vi.waitUntil(() => desktop.trayIcons.length > 0);
    await see(`document.querySelector('.am-me')?.ariaLabel`, FIRST_LIST);
    // Nothing has been shown yet: the app has asked for it by itself.
    await see(`qdDesktop.invoke('notify:getPermission')`, 'granted');
    for (const [text, title] of CHATS) {
      const { session_id } = await client.call('session.CreateSession', {});
      const message = { session_id, clientMsgId: text, text };
      const note = await hearInTray(title, () => client.call('session.SendMessage', message));
      desktop.click(note);
      await seePage(`#/sessions/${session_id}`);
    }

    const tasks = new Map<string, string>();
    for (const name of ['true', 'false']) {
      const { task_id } = await client.call('schedule.UpsertSchedule', {
        ...{ project_id: 'p_tea_shop', name, kind: 'script', cron: '0 3 * * *', timezone: 'UTC' },
        ...{ enabled: true, spec: { argv: [name], notify_on: ['completed', 'failed'] } },
      });
      tasks.set(name, task_id);
    }
    for (const [name, title] of RUNS) {
      const run = { task_id: tasks.get(name) };
      desktop.click(await hearInTray(title, () => client.call('schedule.RunNow', run)));
      const heading = `document.querySelector('.sched-column h2')?.innerText.split('\\n')[0]`;
      await see(`[document.visibilityState, ${heading}]`, ['visible', name]);
    }

    const conflict = { kind: 'sync_conflict', ref: 'sync_conflict:c1' };
    desktop.click(await hearInTray('Sync conflict', async () => service.switches.notify(conflict)));
    await seePage('#/settings/inbox');
  },
);

it('leads from a notification of the browser to its item', async () => {
  const app = await openWebApp({ withSamples: true, pace: 0 });
  onTestFinished(app.close);
  beginList(app.service);
  const page = await app.browser.newPage();
  // The browser's own can't be clicked by a test.
  await page.addInitScript(() => {
    const shown: Notification[] = [];
    class Recorded extends EventTarget {
      static readonly permission = 'granted';
      readonly title: string;
      constructor(title: string) {
        super();
        this.title = title;
        shown.push(this as unknown as Notification);
      }
      close(): void {}
    }
    Object.assign(window, { Notification: Recorded, shown });
  });
  await page.goto(signInAddress(app.url, '/projects'));
  await page.getByRole('button', { name: FIRST_LIST }).waitFor();

  const clickOn = (title: string) =>
    page.waitForFunction((wanted) => {
      const { shown } = window as unknown as { shown: Notification[] };
      return shown.find((one) => one.title === wanted)?.dispatchEvent(new Event('click'));
    }, title);
  app.service.switches.notify({ kind: 'question', ref: 'session:s_outage' });
  await clickOn('Input needed');
  await page.waitForURL('**/#/sessions/s_outage');
  await page.goBack();
  await page.waitForURL('**/#/projects');
});
