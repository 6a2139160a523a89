import { toApiError } from '@qd/core/api/errors.ts';
import { act, render, screen } from '@testing-library/react';
import { beforeEach, expect, it } from 'vitest';
import { userEvent } from 'vitest/browser';
import { initI18n } from '#kit/text/language.ts';
import { ToastProvider } from '#kit/ui/index.ts';
import { startFakeSessionApp, type FakeSessionAppOptions } from '#testing/fakeSessionApp.ts';
import { SidebarStage } from '#testing/SidebarStage.tsx';
import { ProjectDiscoverySection } from './ProjectDiscoverySection.tsx';

const laptop = {
  ...{ machine_id: 'm1', name: 'Laptop', kind: 'desktop', status: 'online' },
  capabilities: ['project_scan'],
};
const studio = { ...laptop, machine_id: 'm2', name: 'Studio' };
const pending = { scan_id: 'c1', status: 'pending' };
const found = (...names: string[]) => ({
  ...{ scan_id: 'c1', status: 'completed' },
  projects: names.map((name) => ({ name, path: `/u/${name}`, harnesses: ['codex', name] })),
});

beforeEach(() => void initI18n({ initial: 'en' }));

async function open(machines: object[], answers: FakeSessionAppOptions['answers'] = {}) {
  const fake = startFakeSessionApp({
    answers: {
      'workspace.Get': () => ({ workspace_id: 'w1' }),
      'machine.ListMachines': () => ({ machines }),
      'machine.RequestProjectScan': () => pending,
      ...answers,
    },
  });
  render(
    <SidebarStage app={fake.app}>
      <ToastProvider>
        <ProjectDiscoverySection pollMs={10} />
      </ToastProvider>
    </SidebarStage>,
  );
  await act(async () => {});
  return fake;
}

const press = (name: string) => userEvent.click(screen.getByRole('button', { name }));
const tags = () => screen.getAllByRole('listitem').map(({ textContent }) => textContent);

it('has the computer import what the workspace lacks, each project once', async () => {
  const scan = found('tea', 'stock');
  Object.assign(scan.projects[1]!, { imported_project_id: 'p1' });
  const { bodiesOf } = await open([laptop], { 'machine.GetProjectScan': () => scan });
  await press('Discover again');
  await screen.findByText('Codex · tea · stock');
  expect(tags()).toEqual(['tea/u/teaReady', 'stock/u/stockImported']);
  await press('Import selected');
  await screen.findByText(/^Importing 1 project on that computer\. It appears/);
  expect(bodiesOf('machine.RequestProjectImport')).toEqual([{ scan_id: 'c1', paths: ['/u/tea'] }]);
  expect(tags()[0]).toBe('tea/u/teaImporting');
  // Nothing is left to import, yet the keyboard goes on from here.
  const button = screen.getByRole('button', { name: 'Import selected' });
  expect(button).toHaveAttribute('aria-disabled', 'true');
  expect(document.activeElement).toBe(button);
});

it('keeps the choice in a new scan when the answer to the last import comes late', async () => {
  const answer = Promise.withResolvers<object>();
  await open([laptop], {
    'machine.RequestProjectScan': () => found('tea', 'stock'),
    'machine.RequestProjectImport': () => answer.promise,
  });
  const box = (name: string) => screen.getByRole('checkbox', { name });
  await press('Discover again');
  await userEvent.click(await screen.findByRole('checkbox', { name: 'stock' }));
  await press('Import selected');
  await press('Scan again');
  await userEvent.click(await screen.findByRole('checkbox', { name: 'stock' }));
  await act(async () => answer.resolve({}));
  expect(tags()).toEqual(['tea/u/teaImporting', 'stock/u/stockReady']);
  expect(box('stock')).not.toBeChecked();
});

it('shows what the computer has that was chosen last', async () => {
  await open([laptop, studio], {
    'machine.RequestProjectScan': ({ machine_id }) =>
      found(machine_id === 'm1' ? 'laptop' : 'studio'),
  });
  await press('Discover again');
  await screen.findByText('/u/laptop');
  await press('Computer to scan: Laptop');
  await userEvent.click(screen.getByRole('option', { name: 'Studio' }));
  await screen.findByText('/u/studio');
  expect(screen.queryByText('/u/laptop')).toBeNull();
});

it('stays with a computer until it has taken what is to be imported', async () => {
  const answer = Promise.withResolvers<object>();
  await open([laptop, studio], {
    'machine.RequestProjectScan': () => found('tea'),
    'machine.RequestProjectImport': () => answer.promise,
  });
  await press('Discover again');
  await screen.findByText('/u/tea');
  await press('Import selected');
  const computer = screen.getByRole('button', { name: 'Computer to scan: Laptop' });
  expect(computer).toBeDisabled();
  await act(async () => answer.resolve({}));
  expect(computer).toBeEnabled();
});

it.each([
  [{ status: 'expired' }, 'The scan results expired. Scan again.'],
  [{ status: 'failed', error_reason: 'scan_failed', error_message: 'No' }, 'Scan failed: No'],
  [
    { status: 'failed', error_reason: 'machine_offline' },
    'This device could not be reached. Try again.',
  ],
  [
    toApiError(409, { code: 'CONFLICT', details: { reason: 'unsupported' } }),
    'The app on this computer can’t discover projects. Update it and try again.',
  ],
])('says why a scan has failed: %j', async (answer, text) => {
  await open([laptop], {
    'machine.GetProjectScan'() {
      if (answer instanceof Error) throw answer;
      return answer;
    },
  });
  await press('Discover again');
  await screen.findByText(text);
});

it('is there for a computer that is away, and says that it can’t be asked now', async () => {
  await open([{ ...laptop, status: 'offline' }]);
  await press('Discover again');
  await screen.findByText(/^No computer to scan\./);
});

it('isn’t there without a computer that could look', async () => {
  await open([
    { ...laptop, revoked_at: '2026-01-01' },
    { ...laptop, capabilities: ['exec'] },
  ]);
  expect(screen.queryByText('Discover local projects')).toBeNull();
});
