/*
 * Runs the export section with a fake service, fake timers and real clicks, from the first press
 * to the finished archive. Each test changes what the service answers, lets time pass or mounts
 * the section again, and then looks at what the dialog shows. Together they cover polling, finding
 * an archive again after a remount, and when another try is offered.
 */
import type { ProjectExport } from '@qd/contracts/project.ts';
import { toApiError } from '@qd/core/api/errors.ts';
import { act, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { initI18n } from '#kit/text/language.ts';
import { startFakeSessionApp } from '#testing/fakeSessionApp.ts';
import { SidebarStage } from '#testing/SidebarStage.tsx';
import { ProjectExportSection } from './ProjectExportSection.tsx';

const link = 'https://files.example/shop.zip';

async function openSection() {
  // The answers read this object at the time of each call, so a test changes the service's state
  // by assigning `record`.
  const service: { record: Partial<ProjectExport> | Error; started: number } = {
    record: { status: 'running', total_bytes: 4, uploaded_bytes: 1 },
    started: 0,
  };
  const { app, bodiesOf } = startFakeSessionApp({
    answers: {
      'project.ExportProject': () => ({ operation_id: `op${(service.started += 1)}` }),
      'project.GetProjectExport': () => {
        // An Error stands for a call that fails, anything else for an answer.
        if (service.record instanceof Error) throw service.record;
        return service.record;
      },
    },
  });
  const show = () =>
    render(
      <SidebarStage app={app}>
        <ProjectExportSection projectId="p1" projectName="Shop" />
      </SidebarStage>,
    );
  let view = show();
  // Mounts the section anew, so its state is lost and only local storage carries over. The wait of
  // 0 ms lets the first poll's answer arrive.
  async function comeBack(): Promise<void> {
    view.unmount();
    view = show();
    await pass(0);
  }
  return { service, comeBack, asked: () => bodiesOf('project.GetProjectExport') };
}

/**
 * Moves the fake clock inside `act`, so that timers, promises and the renders they cause are done
 * before the test looks.
 */
const pass = (ms: number) => act(async () => vi.advanceTimersByTimeAsync(ms));
/**
 * A name given as a string must match in full, so "Export" doesn't find the "Export…" button of
 * the row.
 */
const press = (name: string) =>
  act(async () => screen.getAllByRole('button', { name })[0]!.click());

beforeEach(() => {
  vi.useFakeTimers();
  // An operation id left by an earlier test would make the section start out as packing.
  localStorage.clear();
  initI18n({ initial: 'en' });
});
afterEach(() => void vi.useRealTimers());

it('goes on packing while the dialog is closed, and forgets a failure that has passed', async () => {
  const { service, asked } = await openSection();
  await press('Export…');
  await press('Export');
  screen.getByText('25%');

  service.record = new Error('No connection');
  // One polling interval, so exactly the next poll meets the failure.
  await pass(3000);
  screen.getByText('Export failed: No connection');
  await press('Close');
  // With no expiry times in the record, neither the link nor the archive ever counts as over.
  service.record = { status: 'succeeded', download_url: link };
  await pass(3000);
  await press('Export…');
  expect(screen.getByRole('link', { name: 'Download archive' }).getAttribute('href')).toBe(link);
  expect(screen.queryByRole('alert')).toBeNull();

  const before = asked().length;
  // Three intervals long: a poll still running after success would show up as more calls.
  await pass(9000);
  expect(asked()).toHaveLength(before);
});

it('is still there for whoever comes back, until the service has removed it', async () => {
  const { service, comeBack } = await openSection();
  await press('Export…');
  await press('Export');
  service.record = { status: 'succeeded', download_url: link };
  await comeBack();
  await press('Export…');
  screen.getByRole('link', { name: 'Download archive' });

  // The stored id is still sent. This answer makes the hook forget it, which brings back the idle
  // stage.
  service.record = toApiError(404, { code: 'NOT_FOUND', message: '' });
  await comeBack();
  await press('Export…');
  screen.getByRole('button', { name: 'Export' });
});

it('offers another try unless the files are missing', async () => {
  const { service } = await openSection();
  service.record = { status: 'failed', error: 'disk full' };
  await press('Export…');
  await press('Export');
  // Set before the click, because the new archive's first poll follows at once.
  service.record = { status: 'failed', error: 'open /p: ENOENT' };
  await press('Retry archive');
  screen.getByText(/trying again won’t help/);
  expect(screen.queryByRole('button', { name: 'Retry archive' })).toBeNull();
});
