import type { ByokConfig } from '@qd/contracts/models.ts';
import type { AssistantModelItem } from '@qd/contracts/modelSources.ts';
import { ApiError } from '@qd/core/api/errors.ts';
import { act, render, screen } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { SettingsEnvProvider, type SettingsEnv } from '#app/settingsEnv.ts';
import { initI18n } from '#kit/text/language.ts';
import { ToastProvider } from '#kit/ui/index.ts';
import type { ModelSourceRef } from '../source.ts';
import { AssistantModel } from './AssistantModel.tsx';

const CATALOG = [
  { name: 'gpt-6.1-luna', display_name: 'GPT-6.1 Luna', vendor: 'openai' },
  { name: 'claude-haiku-5-5', display_name: 'Claude Haiku 5.5', vendor: 'anthropic' },
];
const KEY: ByokConfig = { byok_id: 'k1', models: ['gpt-6.1-luna'] };
const SUBSCRIPTION = { kind: 'subscription', provider: 'chatgpt', accountId: 'sa_work' } as const;

type Answers = Record<string, (body: Record<string, unknown>) => unknown>;

async function show(target: ModelSourceRef, items: AssistantModelItem[], answers: Answers = {}) {
  const all: Answers = {
    'assistant.GetAssistantModels': () => ({ items }),
    'catalog.ListModels': () => ({ items: CATALOG }),
    ...answers,
  };
  const call = vi.fn(async (operation: string, body: Record<string, unknown>) =>
    all[operation]?.(body),
  );
  const onChanged = vi.fn();
  await act(async () =>
    render(
      <SettingsEnvProvider value={{ call } as unknown as SettingsEnv}>
        <ToastProvider>
          <AssistantModel target={target} onChanged={onChanged} />
        </ToastProvider>
      </SettingsEnvProvider>,
    ),
  );
  return { call, onChanged };
}

const ofSubscription = (source_ref: string, fields: Partial<AssistantModelItem>) => ({
  ...{ credential_source: 'user_subscription', subscription_provider: 'chatgpt' },
  ...{ source_ref, auto: true, ...fields },
});
const ofKey = (fields: Partial<AssistantModelItem>) => ({
  ...{ credential_source: 'user_api_key', source_ref: 'k1', auto: true, ...fields },
});
const item = (name: string) => screen.findByRole('menuitemradio', { name });

beforeEach(() => initI18n({ initial: 'en' }));

it.each<{ target: ModelSourceRef; items: AssistantModelItem[]; name: string }>([
  {
    target: SUBSCRIPTION,
    items: [
      ofSubscription('sa_home', { effective_model: 'claude-haiku-5-5' }),
      ofSubscription('work', { effective_model: 'gpt-6.1-luna' }),
    ],
    name: '6.1 Luna',
  },
  {
    target: SUBSCRIPTION,
    items: [ofSubscription('sa_work', {})],
    name: 'Auto · No models available',
  },
  {
    target: { kind: 'byok', key: KEY },
    items: [ofKey({})],
    name: 'Auto · No models selected (this key won’t be used)',
  },
  {
    target: { kind: 'byok', key: KEY, current: 'own' },
    items: [ofKey({ auto: false, effective_model: 'gpt-6.1-luna' })],
    name: 'own',
  },
  { target: { ...SUBSCRIPTION, current: 'gpt-6.1-luna' }, items: [], name: '6.1 Luna' },
  { target: { kind: 'platform', models: [] }, items: [], name: 'Auto' },
])('reads $name', async ({ target, items, name }) => {
  await show(target, items);
  screen.getByRole('button', { name: `AI assistant · ${name}` });
});

it('offers what the service lists, and hands on the configuration that a choice gives', async () => {
  const config = { subscriptions: [] };
  const { call, onChanged } = await show(
    { ...SUBSCRIPTION, current: 'old' },
    [ofSubscription('sa_work', { auto: false, candidates: CATALOG.map(({ name }) => name) })],
    { 'account.SetSubscriptionAssistantModel': () => config },
  );
  screen.getByRole('button').focus();
  await userEvent.keyboard('{Enter}');
  expect((await item('old')).ariaChecked).toBe('true');
  expect(document.activeElement).toBe(await item('old'));
  expect((await item('GPT-6.1 Luna Default')).ariaChecked).toBe('false');
  await userEvent.keyboard('{ArrowDown}{Enter}');
  await screen.findByText('AI assistant now uses GPT-6.1 Luna');
  expect(call).toHaveBeenCalledWith('account.SetSubscriptionAssistantModel', {
    account_id: 'sa_work',
    model: 'gpt-6.1-luna',
  });
  expect(onChanged).toHaveBeenCalledExactlyOnceWith(config);
  screen.getByRole('button', { name: 'AI assistant · 6.1 Luna' });
});

it('asks the provider of a key that the service says nothing of, and tells why that fails', async () => {
  let isDown = true;
  await show({ kind: 'byok', key: { byok_id: 'k1', base_url: 'https://gw.example' } }, [], {
    'account.ListByokVendorModels': () => {
      if (isDown) throw new Error('Not today.');
      return { models: ['gpt-6.1-luna'] };
    },
  });
  const entry = screen.getByRole('button');
  await act(async () => entry.click());
  expect((await screen.findByRole('alert')).textContent).toBe('Not today.');
  isDown = false;
  await act(async () => entry.click());
  await act(async () => entry.click());
  await item('GPT-6.1 Luna');
});

it('lets its owner look again when the balance is no source any more', async () => {
  const { onChanged } = await show({ kind: 'platform', models: ['gpt-6.1-luna'] }, [], {
    'account.UpdatePlatformModels': () => {
      const details = { reason: 'tolvenar_source_disabled' };
      throw new ApiError('FORBIDDEN', 'No', 403, { code: 'FORBIDDEN', details });
    },
  });
  await act(async () => screen.getByRole('button').click());
  await act(async () => (await item('GPT-6.1 Luna')).click());
  await screen.findByText(/is no longer available as a model source/);
  expect(onChanged).toHaveBeenCalledExactlyOnceWith();
});

it('changes nothing of a key that can’t be told from others', async () => {
  await show({ kind: 'byok', key: {}, current: 'own' }, []);
  screen.getByText('AI assistant · own');
  expect(screen.queryByRole('button')).toBeNull();
});
