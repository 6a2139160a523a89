import { NetworkError } from '@qd/core/api/errors.ts';
import { act, renderHook, waitFor } from '@testing-library/react';
import type { ReactNode } from 'react';
import { expect, it } from 'vitest';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { startFakeSessionApp } from '#testing/fakeSessionApp.ts';
import { useHarnessModelSections, useOtherHarnessSections } from './useHarnessModels.ts';

const CHOICES = {
  groups: [
    {
      source: 'user_api_key',
      source_ref: 'k1',
      models: [{ name: 'openai/gpt-x', status: 'available' }],
    },
  ],
};

const usualAnswers = {
  'account.GetModelConfig': () => ({ active_source: 'byok' }),
  'catalog.ListManifests': () => ({ items: [{ harness: 'codex', status: 'published' }] }),
  'catalog.ListModelChoices': (): object => CHOICES,
  'catalog.ListModels': () => ({
    items: [{ name: 'gpt-x', display_name: 'GPT-X', vendor: 'openai', status: 'available' }],
  }),
};

function open<Value>(useValue: () => Value, answers: Record<string, () => unknown> = {}) {
  const { app, bodiesOf } = startFakeSessionApp({ answers: { ...usualAnswers, ...answers } });
  const wrapper = ({ children }: { children: ReactNode }) => (
    <AppServicesProvider value={app}>{children}</AppServicesProvider>
  );
  return { app, bodiesOf, ...renderHook(useValue, { wrapper }) };
}

it('offers what the service does, under names from the catalog, and asks for each once', async () => {
  const { app, bodiesOf, result, rerender } = open(() => useHarnessModelSections('codex'));
  expect(result.current).toMatchObject({ loading: true, configPending: true, models: undefined });
  await waitFor(() => expect(result.current.models?.[0]?.display_name).toBe('GPT-X'));

  const { sections } = result.current;
  rerender();
  expect(result.current.sections).toBe(sections);
  expect(bodiesOf('catalog.ListModelChoices')).toEqual([{ harness: 'codex' }]);
  expect(bodiesOf('account.GetModelConfig')).toHaveLength(1);

  act(() => app.account.invalidate());
  await waitFor(() => expect(result.current.loading).toBe(false));
  expect(bodiesOf('catalog.ListModelChoices')).toHaveLength(2);
});

it('goes on calling a model by its name when the service can’t be reached', async () => {
  let isOut = false;
  const unlessOut = (answer: () => object) => () => {
    if (isOut) throw new NetworkError();
    return answer();
  };
  const { app, result } = open(() => useHarnessModelSections('codex', { withChoices: false }), {
    'catalog.ListModels': unlessOut(usualAnswers['catalog.ListModels']),
  });
  expect(result.current.nameOf('gpt-x')).toBeUndefined();
  await waitFor(() => expect(result.current.nameOf('gpt-x')).toBe('GPT-X'));
  isOut = true;
  act(() => app.account.invalidate());
  await waitFor(() => expect(result.current.loading).toBe(false));
  expect([result.current.models, result.current.nameOf('gpt-x')]).toEqual([undefined, 'GPT-X']);
});

it('shows the list of the user’s own source when there is nothing to choose', async () => {
  const { bodiesOf, result } = open(() => useHarnessModelSections('codex'), {
    'catalog.ListModelChoices': () => ({}),
  });
  await waitFor(() => expect(result.current.models).toHaveLength(1));
  expect(result.current.sections.fromChoices).toBe(false);
  expect(bodiesOf('catalog.ListModels')).toEqual([
    { harness: 'codex', credential_source: 'user_api_key' },
  ]);
});

it('stops waiting when nothing can be read, and doesn’t ask again by itself', async () => {
  const fail = () => {
    throw new Error('offline');
  };
  const { bodiesOf, result } = open(() => useHarnessModelSections('codex'), {
    'account.GetModelConfig': fail,
    'catalog.ListModelChoices': fail,
  });
  await waitFor(() => expect(result.current.loading).toBe(false));
  expect(result.current).toMatchObject({ configPending: false, models: undefined });
  expect(bodiesOf('account.GetModelConfig')).toHaveLength(1);
});

it('looks at the other agents only while the menu is open', async () => {
  let isOpen = false;
  const { bodiesOf, result, rerender } = open(() =>
    useOtherHarnessSections('codex', ['codex', 'pi', 'hermes'], isOpen),
  );
  expect(bodiesOf('catalog.ListModelChoices')).toEqual([]);
  isOpen = true;
  rerender();
  await waitFor(() => expect(result.current).toHaveLength(2));
  expect(result.current.map(({ harness }) => harness)).toEqual(['pi', 'hermes']);
});
