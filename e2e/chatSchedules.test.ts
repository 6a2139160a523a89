/*
 * Plays one visit to a sample chat in a browser: a proposed task is edited, created and run, then
 * a timer is set and fires. The page does everything up to the timer, and a test client then works
 * on the service directly to bring the timer's time near. The steps build on one another, as the
 * timer is found again by the prompt typed for it.
 */
import { createTestClient } from '@qd/local-service/testing/client.ts';
import { it, onTestFinished } from 'vitest';
import { openWebApp } from './openWebApp.ts';

it('makes a task of what the agent proposes, and a timer that writes to the chat', async () => {
  const app = await openWebApp({ withSamples: true, pace: 0.2 });
  onTestFinished(app.close);
  const page = await app.signIn('/sessions/s_orders', { timezoneId: 'Europe/Berlin' });
  const chat = page.getByRole('main');

  await chat.getByRole('textbox', { name: 'Message' }).fill('#schedules');
  await page.keyboard.press('Enter');
  // Looked up anew at each use, so the region must keep this text. The edit below changes the
  // instructions alone.
  const draft = page
    .getByRole('region', { name: 'Confirm scheduled task' })
    .filter({ hasText: 'Weekly sales summary' });
  // What Monday is called depends on today.
  await draft.getByText(/next run (Mon|Tomorrow|Today|[A-Z][a-z]+ \d)/).waitFor();
  await draft.getByRole('button', { name: 'Edit' }).click();
  await page.getByLabel('Instructions').fill('List the teas that sold best');
  await page.getByRole('button', { name: 'Save' }).click();
  await draft.getByText('List the teas that sold best').waitFor();
  await draft.getByRole('button', { name: 'Create' }).click();

  // Its run has a chat of its own.
  await page.getByRole('link', { name: 'View in Scheduled' }).click();
  const details = page.getByRole('region', { name: 'Scheduled task details' });
  await details.getByRole('button', { name: 'Run now' }).click();
  await details.getByRole('link', { name: /Done/ }).click();
  await chat.getByText('List the teas that sold best').first().waitFor();

  await page.getByRole('button', { name: 'Chat actions' }).click();
  await page.getByRole('menuitem', { name: 'Session timers' }).click();
  await page.getByRole('button', { name: 'New timer' }).click();
  await page.getByLabel('Prompt').fill('And which sold worst?');
  await page.getByRole('button', { name: 'Create' }).click();
  await page.getByText('Timer created').waitFor();
  await page.keyboard.press('Escape');
  await page.getByRole('button', { name: 'Session timers: 1 on' }).waitFor();

  // Ten minutes go by.
  const client = await createTestClient(app.service);
  const { items } = await client.call('schedule.ListSchedules', { scope: 'session' });
  const timer = items.find(({ name }: { name: string }) => name === 'And which sold worst?');
  // Keeps the timer as it was but for its time, now five seconds ahead. The row is put before the
  // toggle, so that the call finds the new time.
  const row = { ...timer, run_once_at: new Date(Date.now() + 5_000).toISOString() };
  app.service.switches.put({ table: 'schedules', id: timer.task_id, row });
  await client.call('schedule.Toggle', { task_id: timer.task_id, enabled: true });
  await chat.getByText('Timer fired · And which sold worst?').waitFor();
  // Names match by part unless exact, so without it the button that still says “: 1 on” would pass
  // before the timer is spent.
  await page.getByRole('button', { name: 'Session timers', exact: true }).waitFor();
});
