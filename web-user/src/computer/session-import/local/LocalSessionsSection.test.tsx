import { toApiError } from '@qd/core/api/errors.ts';
import type { LocalImportPort, LocalSession } from '@qd/core/platform/localImport.ts';
import { act, render, screen, within } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { createAppServices } from '#app/createAppServices.ts';
import { initI18n } from '#kit/text/language.ts';
import { ToastProvider } from '#kit/ui/index.ts';
import { fakePlatform } from '#testing/fakePlatform.ts';
import { startFakeSessionApp, type FakeSessionAppOptions } from '#testing/fakeSessionApp.ts';
import { SidebarStage } from '#testing/SidebarStage.tsx';
import { fakeLocalSession } from './fakeLocalSession.ts';
import { LocalSessionsSection } from './LocalSessionsSection.tsx';

const sessions = ['Newest', 'Second', 'Third', 'Fourth'].map((title, index) =>
  fakeLocalSession({ title, id: title, cwd: '/u/tea', modifiedAt: Date.now() - index }),
);
const succeeded = { status: 'succeeded', session_id: 'c1' };

beforeEach(() => void initI18n({ initial: 'en' }));

async function open(
  list: readonly LocalSession[],
  answers: FakeSessionAppOptions['answers'] = {},
  port: Partial<LocalImportPort> = {},
) {
  const { services } = startFakeSessionApp({
    answers: {
      'session.ListImportOrigins': () => ({ remaining_today: 50, daily_limit: 60 }),
      'session.CommitSessionImport': () => succeeded,
      ...answers,
    },
  });
  const upload = vi.fn(
    async (token: string) => ({ ok: true, status: 200, importId: token }) as const,
  );
  const localImport = {
    scan: async () => ({ sessions: [...list], maxBytes: 50 * 1024 * 1024, internalCount: 3 }),
    prepare: async (id: string) => ({ token: id, originalSessionId: id }),
    discard: async () => {},
    upload,
    ...port,
  } as unknown as LocalImportPort;
  const app = createAppServices(services, fakePlatform({ localImport }));
  const opened = vi.fn();
  app.bus.handle('session.focus', opened);
  const view = render(
    <SidebarStage app={app}>
      <ToastProvider>
        <LocalSessionsSection />
      </ToastProvider>
    </SidebarStage>,
  );
  await act(async () => {});
  return { upload, opened, app, ...view };
}

const press = (name: string | RegExp) => userEvent.click(screen.getByRole('button', { name }));
const box = (name: string) => screen.getByRole<HTMLInputElement>('checkbox', { name });
/** The sessions that are listed, in their order, with what is said of each. */
const rows = () =>
  within(screen.getByRole('group', { name: 'Sessions to import' }))
    .getAllByRole('listitem')
    .slice(1)
    .map(({ textContent }) => textContent.replace(/Just now|\d+d ago|[A-Z][a-z]{2} \d+$/, ''));

it('imports the newest that today’s limit allows, and keeps the others selected', async () => {
  const { upload } = await open(sessions, {
    'session.ListImportOrigins': () => ({ remaining_today: 2 }),
  });
  await userEvent.click(box('Select all results'));
  await press('Import');
  await screen.findByText(
    'Imported 2 sessions, 2 were not imported because today’s limit was reached. Imported sessions are no longer listed.',
  );
  expect(upload.mock.calls.map(([token]) => token)).toEqual(['Newest', 'Second']);
  expect(rows()).toEqual(['Third', 'Fourth']);
  screen.getByText('Selected 2 sessions');
});

it('asks the service for no more once it says that today’s limit is reached', async () => {
  const commit = vi.fn(() => {
    throw toApiError(429, { code: 'LIMIT_EXCEEDED' });
  });
  await open(sessions, { 'session.CommitSessionImport': commit });
  await userEvent.click(box('Select project tea'));
  await press('Import');
  await screen.findByText(/^4 failed and are still selected/);
  const text = 'You’ve reached today’s limit of 60 imports. Try again tomorrow';
  expect(rows()).toEqual(sessions.map(({ title }) => `${title}${text}`));
  expect(commit).toHaveBeenCalledTimes(1);
});

it('takes what was imported before off the list, and offers to open a new chat', async () => {
  const refused = { reason: 'already_imported', session_id: 'c0' };
  const outcomes = [succeeded, { status: 'failed', error: { details: refused } }];
  const { opened } = await open(sessions.slice(0, 2), {
    'session.CommitSessionImport': () => outcomes.shift(),
  });
  await userEvent.click(box('Select all results'));
  await press('Import');
  await screen.findByText(/^Imported 1 session, 1 were already imported\./);
  screen.getByText('All sessions on this computer have been imported');
  screen.getByText('Imported “Newest”');
  // Nothing is left to import, yet the keyboard goes on from here.
  expect(document.activeElement).toBe(screen.getByRole('button', { name: 'Import' }));
  await press('Open');
  expect(opened).toHaveBeenCalledWith({ sessionId: 'c1' });
});

it('lists what the app itself had run only when it is told to, and never takes what is too large', async () => {
  await open([
    fakeLocalSession({ title: 'Own', cwd: '/u/harness/chats/ses_1' }),
    fakeLocalSession({ title: 'Large', cwd: '/u/harness/chats/ses_1', tooLarge: true }),
  ]);
  screen.getByText('The remaining sessions are hidden');
  await press('5 hidden');
  await userEvent.click(screen.getByRole('menuitemcheckbox', { name: /^Sessions run in/ }));
  await userEvent.keyboard('{Escape}');
  screen.getByRole('button', { name: '3 hidden' });
  await userEvent.click(box('Select all results'));
  expect([box('Own').checked, box('Large').disabled]).toEqual([true, true]);
  screen.getByText('Selected 1 session');
  expect(rows()[1]).toBe('LargeLarger than 50 MB, can’t be imported');

  await userEvent.fill(screen.getByRole('textbox'), 'nothing like it');
  screen.getByText('Select sessions to import');
  await press('Clear filters');
  expect(rows()).toHaveLength(2);
});

it('says why nothing could be read, and reads again', async () => {
  const scan = vi
    .fn<LocalImportPort['scan']>()
    .mockRejectedValueOnce(new Error('The local helper isn’t ready'))
    .mockResolvedValue({ sessions, maxBytes: 1 });
  await open([], {}, { scan });
  screen.getByText('The local helper isn’t ready');
  await press('Retry');
  await screen.findByRole('checkbox', { name: 'Newest' });
});

it('begins no further import after the user has left', async () => {
  const first = Promise.withResolvers<object>();
  const { upload, unmount } = await open(sessions, {
    'session.CommitSessionImport': () => first.promise,
  });
  await userEvent.click(box('Select all results'));
  await press('Import');
  await vi.waitFor(() => expect(upload).toHaveBeenCalledTimes(1));
  unmount();
  first.resolve(succeeded);
  await new Promise((resolve) => {
    setTimeout(resolve, 50);
  });
  expect(upload).toHaveBeenCalledTimes(1);
});
