import type { ByokConfig, ModelConfig } from '@qd/contracts/models.ts';
import { ApiError } from '@qd/core/api/errors.ts';
import { act, render, screen, waitFor, within } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { SettingsEnvProvider, type SettingsEnv } from '#app/settingsEnv.ts';
import { initI18n } from '#kit/text/language.ts';
import { ToastProvider } from '#kit/ui/index.ts';
import { ModelsSection, type ModelsSectionProps } from './ModelsSection.tsx';

const KEY: ByokConfig = { byok_id: 'k1', label: 'Work', masked_key: 'sk-…9f3a', models: ['a'] };
const PLAN_KEY: ByokConfig = { byok_id: 'plan', managed_by: 'system', models: ['a'] };
const OLDER: ModelConfig = { subkey: {}, platform: { models: ['a'] }, byoks: [KEY] };

type Answers = Record<string, (body: unknown) => unknown>;

async function openSection(config: ModelConfig, answers: Answers = {}, props?: ModelsSectionProps) {
  const all: Answers = {
    'account.GetModelConfig': () => config,
    'assistant.GetAssistantModels': () => ({ items: [] }),
    'account.GetBalance': () => ({ balance_usd: 12.5 }),
    ...answers,
  };
  const call = vi.fn(async (operation: string, body: unknown) => all[operation]?.(body) ?? {});
  const env = {
    ...{ call, onModelSourcesChanged: vi.fn(), me: { user: { user_id: 'u1' } } },
  } as unknown as SettingsEnv;
  const draw = (next: ModelsSectionProps = {}) => (
    <SettingsEnvProvider value={env}>
      <ToastProvider>
        <ModelsSection {...next} />
      </ToastProvider>
    </SettingsEnvProvider>
  );
  const { rerender } = render(draw(props));
  // Until what begins with the sources being known is there, too.
  await act(async () => {});
  screen.getByText('BYOK');
  const callsOf = (operation: string) => call.mock.calls.filter(([id]) => id === operation).length;
  return { callsOf, redraw: (next: ModelsSectionProps) => rerender(draw(next)) };
}

const press = (name: string) => act(async () => screen.getByRole('button', { name }).click());
const fallback = () => screen.getByRole('switch');
const conflict = () => Promise.reject(new ApiError('CONFLICT', 'Not now', 409));

beforeEach(() => initI18n({ initial: 'en' }));

it('spends no balance that the switch shows as off, and drops no answer, however fast it is pressed', async () => {
  const answers: PromiseWithResolvers<ModelConfig>[] = [];
  const { callsOf } = await openSection(
    { ...OLDER, byok_fallback_to_platform: true },
    {
      'account.SetByokFallback': () => {
        answers.push(Promise.withResolvers());
        return answers.at(-1)!.promise;
      },
    },
  );
  await act(async () => fallback().click());
  expect(fallback().ariaChecked).toBe('false');
  await act(async () => fallback().click());
  await press('Turn on');
  expect(callsOf('account.SetByokFallback')).toBe(1);

  // The question waits for its turn.
  const isOn = () => screen.getByRole('switch', { hidden: true }).ariaChecked;
  expect([isOn(), screen.queryByRole('dialog') !== null]).toEqual(['false', true]);
  await act(async () => answers[0]!.resolve({ ...OLDER, byok_fallback_to_platform: false }));
  expect([isOn(), callsOf('account.SetByokFallback')]).toEqual(['true', 2]);
  await act(async () => answers[1]!.resolve({ ...OLDER, byok_fallback_to_platform: true }));
  expect([isOn(), screen.queryByRole('dialog')]).toEqual(['true', null]);
});

it('keeps the question open when the settings have changed elsewhere', async () => {
  const { callsOf } = await openSection(
    { ...OLDER, auto_source_fallback: false },
    { 'account.SetAutoSourceFallback': conflict },
  );
  await act(async () => fallback().click());
  await press('Turn on');
  within(screen.getByRole('dialog')).getByText(
    'Settings just changed elsewhere and were refreshed. Try again.',
  );
  expect(callsOf('account.GetModelConfig')).toBe(2);
  expect(screen.getByRole('switch', { hidden: true }).ariaChecked).toBe('false');
  expect(callsOf('catalog.ListModelChoices')).toBe(0);
});

it('removes a key once, and at once, even if nothing can be loaded then', async () => {
  let isOnline = true;
  const answer = Promise.withResolvers<void>();
  const { callsOf } = await openSection(OLDER, {
    'account.GetModelConfig': () => (isOnline ? OLDER : Promise.reject(new Error('offline'))),
    'account.RemoveByok': () => answer.promise,
  });
  isOnline = false;
  await press('Delete Work');
  await press('Delete Work');
  await act(async () => answer.resolve());
  screen.getByText('Work deleted');
  expect(callsOf('account.RemoveByok')).toBe(1);
  expect(screen.queryByText('sk-…9f3a')).toBeNull();
});

it('offers nothing for a key that can’t be named to the service', async () => {
  await openSection({ byok: { ...KEY, byok_id: undefined }, tolvenar_source_enabled: false });
  screen.getByText('sk-…9f3a');
  const names = screen
    .getAllByRole('button')
    .map(({ ariaLabel, textContent }) => ariaLabel || textContent);
  expect(names.join()).not.toMatch(/Work|assistant/);
});

it.each([
  { editByok: 'k1', config: OLDER, locked: true, title: 'Edit API key' },
  { editByok: 'plan', config: { byoks: [PLAN_KEY] }, title: 'Edit Plus' },
  { editByok: 'plan', config: { byoks: [PLAN_KEY] }, locked: true, title: undefined },
  { editByok: 'tolvenar', config: OLDER, title: 'Edit Tolvenar' },
  { editByok: 'tolvenar', config: { ...OLDER, tolvenar_source_enabled: false }, title: undefined },
  { editByok: 'gone', config: OLDER, title: undefined },
])('opens “$title” for a link to $editByok', async ({ config, title, ...props }) => {
  const onEditByokDone = vi.fn();
  const { redraw } = await openSection(config, {}, { ...props, onEditByokDone });
  const shownTitle = () => screen.queryByRole('dialog')?.querySelector('h2')?.textContent;
  await waitFor(() => expect(shownTitle()).toBe(title));
  if (title) await press('Cancel');
  await waitFor(() => expect(onEditByokDone).toHaveBeenCalledOnce());

  redraw({ ...props, onEditByokDone });
  expect(screen.queryByRole('dialog')).toBeNull();
});

it('closes the sheet of the plan’s models when the plan ends', async () => {
  const config = { byoks: [PLAN_KEY] };
  const onEditByokDone = vi.fn();
  const props = { editByok: 'plan', onEditByokDone };
  const { redraw } = await openSection(config, {}, props);
  redraw({ ...props, locked: true });
  expect([screen.queryByRole('dialog'), onEditByokDone.mock.calls.length]).toEqual([null, 1]);
  screen.getByText('No API keys yet');
});

it('asks for a key to the balance once, also when that fails', async () => {
  const { callsOf } = await openSection(
    { ...OLDER, subkey: undefined, active_source: 'tolvenar' },
    { 'account.IssueSubKey': conflict },
  );
  await press('Delete Work');
  await waitFor(() => expect(callsOf('account.GetModelConfig')).toBe(2));
  expect(callsOf('account.IssueSubKey')).toBe(1);
});

it('loads what all rows need once', async () => {
  const byoks = Array.from({ length: 8 }, (_, n) => ({ ...KEY, byok_id: `k${n}`, label: `K${n}` }));
  const { callsOf } = await openSection({ auto_source_fallback: true, subkey: {}, byoks });
  await screen.findByText('Balance $12.50');
  const once = ['account.GetModelConfig', 'catalog.ListModels', 'catalog.ListManifests'];
  expect(once.map(callsOf)).toEqual([1, 1, 1]);
});
