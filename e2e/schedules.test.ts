import { createTestClient } from '@qd/local-service/testing/client.ts';
import { it, onTestFinished } from 'vitest';
import { openWebApp } from './openWebApp.ts';

it('plans tasks, runs them, and leads from each run to its chat', async () => {
  const app = await openWebApp({ withSamples: true, pace: 0.2 });
  onTestFinished(app.close);
  const page = await app.signIn('/schedules', { timezoneId: 'Europe/Berlin' });
  const list = page.getByRole('complementary', { name: 'Scheduled tasks' });
  const details = page.getByRole('region', { name: 'Scheduled task details' });
  const runs = details.getByRole('region', { name: 'Runs' });

  async function choose(label: string, option: string): Promise<void> {
    await page.getByRole('button', { name: `${label}: ` }).click();
    await page.getByRole('option', { name: option }).click();
  }

  // Each morning, and right now.
  await list.getByRole('button', { name: 'New task' }).click();
  await page.getByLabel('Instructions').fill('Look for teas that are sold out');
  await choose('Time', '07:30');
  await page.getByRole('button', { name: 'Create' }).click();
  await details.getByText(/^Daily 07:30 \(GMT\+[12] Berlin\)$/).waitFor();
  await details.getByRole('button', { name: 'Run now' }).click();
  await details.getByText('Running', { exact: true }).first().waitFor();
  await runs.getByRole('link', { name: /Done/ }).click();
  await page.getByRole('main').getByText('Look for teas that are sold out').first().waitFor();
  await page.goBack();

  // Paused, it waits until it is resumed.
  await details.getByRole('button', { name: 'Pause' }).click();
  await list.getByText(/^Paused · Daily 07:30/).waitFor();
  await details.getByRole('button', { name: 'Resume' }).click();

  // Once, tomorrow.
  await list.getByRole('button', { name: 'New task' }).click();
  await page.getByLabel('Instructions').fill('Close the shop for the holidays');
  await choose('Repeat', 'Once');
  await choose('Date', 'Tomorrow');
  await page.getByRole('button', { name: 'Create' }).click();
  await details.getByText(/^Once · Tomorrow 09:00/).waitFor();

  // A script tells what it printed.
  await list.getByRole('button', { name: /^每晚跑测试/ }).click();
  await details.getByRole('button', { name: 'Run now' }).click();
  await runs.getByRole('link', { name: /Done/ }).click();
  await page.getByText('# pass').or(page.getByText('ℹ pass')).first().waitFor();

  // A timer that has expired is renewed before it goes on.
  const timer = {
    ...{ task_id: 't_expired', scope: 'session', source_session_id: 's_orders', kind: 'agent' },
    ...{ name: 'Check the release', cron: '0 * * * *', timezone: 'UTC', enabled: false },
    ...{ expires_at: '2026-01-01T00:00:00Z', spec: { prompt: 'How far is it?' } },
  };
  app.service.switches.put({ table: 'schedules', id: timer.task_id, row: timer });
  await page.goto(`${app.url}#/schedules`);
  await page.reload();
  await list.getByRole('button', { name: /^Check the release/ }).click();
  await details.getByRole('button', { name: 'Resume' }).click();
  await page.getByText('Expired. Renew it before resuming').waitFor();
  await details.getByRole('button', { name: 'Renew' }).click();
  await details.getByText('Stops in 7 days; renewable').waitFor();

  // What runs once is over by itself, and has a chat to show for it.
  const client = await createTestClient(app.service);
  await client.call('schedule.UpsertSchedule', {
    ...{ project_id: 'p_tea_shop', name: 'Count the teas', kind: 'agent', timezone: 'UTC' },
    run_once_at: new Date(Date.now() + 5_000).toISOString(),
    spec: { prompt: 'Count the teas' },
  });
  await page.reload();
  await list.getByRole('button', { name: /^Count the teas/ }).click();
  await runs.getByRole('link', { name: /Done/ }).waitFor();
  await details.getByText('Ended', { exact: true }).waitFor();
});
