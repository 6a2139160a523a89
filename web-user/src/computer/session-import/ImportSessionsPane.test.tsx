import { act, render, screen } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { initI18n } from '#kit/text/language.ts';
import { startFakeSessionApp, type FakeSessionAppOptions } from '#testing/fakeSessionApp.ts';
import { SidebarStage } from '#testing/SidebarStage.tsx';
import { ImportSessionsPane } from './ImportSessionsPane.tsx';

beforeEach(() => void initI18n({ initial: 'en' }));

async function open(answers: FakeSessionAppOptions['answers']) {
  const fake = startFakeSessionApp({ answers });
  render(
    <SidebarStage app={fake.app}>
      <ImportSessionsPane />
    </SidebarStage>,
  );
  await act(async () => {});
  return fake;
}

const button = (name: string) => screen.getByRole<HTMLButtonElement>('button', { name });
const choose = (name: string) =>
  userEvent.upload(
    document.querySelector<HTMLInputElement>('input[type=file]')!,
    new File(['no archive'], name),
  );

it('imports a file whose manifest can’t be read, and tells what it has become', async () => {
  const put = vi.spyOn(window, 'fetch').mockResolvedValue(new Response());
  const { bodiesOf } = await open({
    'session.CreateSessionImport': () => ({ import_id: 'i1', upload_url: '/up' }),
    'session.CommitSessionImport': () => ({
      ...{ status: 'succeeded', session_id: 's1', message_count: 3 },
    }),
  });
  await userEvent.click(button('Import from .cshare file'));
  await choose('tea.zip');
  screen.getByText('Only .cshare session packages can be imported');
  expect(button('Preview sessions').disabled).toBe(true);
  await choose('tea.cshare');
  await userEvent.click(button('Preview sessions'));

  const row = await screen.findByRole('checkbox', { name: 'tea.cshare' });
  await userEvent.click(row);
  expect(button('Import').disabled).toBe(true);
  await userEvent.click(row);
  await userEvent.click(button('Import'));
  await screen.findByText(/^Imported tea.cshare \(3 messages\)\./);
  // The address is signed, and gets nothing that tells who the user is.
  expect(put).toHaveBeenCalledWith('/up', {
    ...{ method: 'PUT', credentials: 'omit', body: expect.any(File) },
    headers: { 'Content-Type': 'application/zip' },
  });
  expect(bodiesOf('session.ListImportOrigins')).toHaveLength(2);
});

it('takes no file once today’s imports are used up', async () => {
  await open({ 'session.ListImportOrigins': () => ({ remaining_today: 0, daily_limit: 9 }) });
  screen.getByText('You’ve used all 9 imports for today. Try again tomorrow');
  expect(button('Import from .cshare file').disabled).toBe(true);
  screen.getByText('Import sessions on this computer from the desktop app');
});
