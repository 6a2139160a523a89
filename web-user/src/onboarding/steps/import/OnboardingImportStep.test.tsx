import { render, screen } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { initI18n } from '#kit/text/language.ts';
import { ToastBridge } from '#kit/ui/index.ts';
import type { OnboardingHost } from '../onboardingHost.ts';
import type { ImportCandidateProject } from './importCandidates.ts';
import { OnboardingImportStep } from './OnboardingImportStep.tsx';

type Import = NonNullable<OnboardingHost['importSessions']>;

beforeEach(() => void initI18n({ initial: 'en' }));

const press = (name: string | RegExp) => userEvent.click(screen.getByRole('button', { name }));

function open(
  importSessions: Import,
  { count = 3, resume }: { count?: number; resume?: string[] },
) {
  const ids = Array.from({ length: count }, (_, index) => `s${index}`);
  const projects: ImportCandidateProject[] = [
    {
      ...{ key: '/tea', name: 'tea', path: '/tea' },
      sessions: ids.map((id) => ({ id, title: id, at: Date.now() })),
    },
  ];
  const [next, toast, skipImport, finish] = [vi.fn(), vi.fn(), vi.fn(), vi.fn()];
  const host: OnboardingHost = {
    ...{ steps: ['import'], importSessions, skipImport, finish, ...(resume && { resume }) },
    ...{ renderModelSetup: () => null, renderPlus: () => null },
  };
  render(
    <ToastBridge push={toast}>
      <OnboardingImportStep host={host} projects={projects} next={next} />
    </ToastBridge>,
  );
  return { next, toast, skipImport };
}

it('asks first, stays when nothing came in, and goes on when something did', async () => {
  const importSessions = vi
    .fn<Import>()
    .mockResolvedValueOnce({ ok: [], failed: 2, text: 'Busy' })
    .mockResolvedValueOnce({ ok: ['s0'], failed: 1, text: 'Busy' });
  const { next, toast } = open(importSessions, {});
  await press(/^tea/);
  await userEvent.click(screen.getByRole('checkbox', { name: /^s1/ }));
  for (const outcome of [0, 1]) {
    await press('Import 1 project');
    screen.getByRole('dialog', { name: 'Import 1 project and 2 sessions?' });
    await press('Start import');
    expect(next).toHaveBeenCalledTimes(outcome);
  }
  expect(importSessions.mock.calls.map(([ids]) => ids)).toEqual([
    ['s0', 's2'],
    ['s0', 's2'],
  ]);
  expect(toast.mock.calls.map(([text]) => text)).toEqual([
    '2 sessions were not imported: Busy',
    'Imported 1 project',
    '1 session was not imported: Busy',
  ]);
});

it('goes on at once with what the last import has left, and can be left meanwhile', async () => {
  const importSessions = vi.fn<Import>(() => new Promise(() => {}));
  const { next, toast, skipImport } = open(importSessions, { resume: ['s1', 'gone'] });
  screen.getByText('The last import did not finish. 1 session left.');
  await press('Continue importing 1 session');
  const [[ids, onProgress, signal]] = importSessions.mock.calls as [Parameters<Import>];
  expect(ids).toEqual(['s1']);
  onProgress(0, 1);
  await screen.findByRole('button', { name: 'Importing… 0/1' });
  await press('Skip');
  expect([signal.aborted, next.mock.calls.length, skipImport.mock.calls.length]).toEqual([
    ...[true, 1, 1],
  ]);
  expect(toast).not.toHaveBeenCalled();
});

it.each([
  [100, false],
  [101, true],
])('tells of the day’s limit where %i sessions are chosen: %s', async (count, isTold) => {
  open(vi.fn<Import>(), { count });
  await press('Import 1 project');
  expect(screen.queryByText(/Up to 100 sessions/) !== null).toBe(isTold);
});
