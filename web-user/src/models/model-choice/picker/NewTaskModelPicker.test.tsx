/*
 * Drives the model picker for a new task in a browser, by keyboard and pointer, against a fake app
 * with two agents. A small host page holds the chosen value, as the picker is controlled, and a
 * spy records each reported change with its flag for automatic ones. The tests cover picking a
 * model together with its source or agent, opening the menu over the bus, and confirming the
 * costliest effort. One test leaves the picker aside and checks that sources are read again after
 * the settings.
 */
import type { ModelChoices } from '@qd/contracts/models.ts';
import { render, screen, waitFor } from '@testing-library/react';
import { useState } from 'react';
import { MemoryRouter, useNavigate } from 'react-router';
import { beforeEach, expect, it, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { initI18n } from '#kit/text/language.ts';
import { startFakeSessionApp } from '#testing/fakeSessionApp.ts';
import '#kit/ui/theme/base.css';
import { accountsFeature } from '../accounts/index.ts';
import type { NewTaskChoice } from '../choice.ts';
import { NewTaskModelPicker, type NewTaskModelPickerProps } from './NewTaskModelPicker.tsx';

/**
 * Spread below to make Haiku, which therefore shares vendor, status and tier.
 */
const opus = {
  ...{ name: 'opus', display_name: 'Opus', vendor: 'anthropic' },
  ...{ status: 'available', tier: 'recommended' },
};
/**
 * The efforts run from lowest to highest; `ultra` at the end is the one that asks for
 * confirmation.
 */
const sol = {
  ...{ name: 'gpt-sol', display_name: 'Sol', status: 'available', tier: 'recommended' },
  reasoning_efforts: ['low', 'high', 'ultra'],
};
/**
 * Keyed by agent. Opus is offered through two sources, so a pick must say which one, and Sol is
 * there for `codex` alone, so picking it has to change the agent.
 */
const CHOICES: Record<string, ModelChoices> = {
  claude_code: {
    groups: [
      {
        source: 'gateway_issued',
        models: [opus, { ...opus, name: 'haiku', display_name: 'Haiku' }],
      },
      { source: 'user_subscription', source_ref: 'sa_1', provider: 'claude', models: [opus] },
    ],
  },
  codex: {
    groups: [
      { source: 'gateway_issued', models: [sol] },
      { source: 'user_api_key', source_ref: 'k1', vendor: 'openai', models: [sol] },
    ],
  },
};

beforeEach(() => void initI18n({ initial: 'en' }));

/**
 * Renders the picker with a starting choice and returns the app, the recorded request bodies and
 * the spy.
 */
function open(start: NewTaskChoice, props: Partial<NewTaskModelPickerProps> = {}) {
  const { app, bodiesOf } = startFakeSessionApp({
    answers: {
      'account.GetModelConfig': () => ({ active_source: 'tolvenar' }),
      'catalog.ListManifests': () => ({
        items: Object.keys(CHOICES).map((harness) => ({ harness, status: 'published' })),
      }),
      'catalog.ListModelChoices': ({ harness }) => CHOICES[harness as string],
    },
  });
  accountsFeature.register?.(app);
  const onChange = vi.fn<NewTaskModelPickerProps['onChange']>();

  // Feeds each change back as the new value. Without this state the picker would keep showing
  // `start`, and tests with several steps couldn't build on one another.
  function Page() {
    const [value, setValue] = useState(start);
    const change: NewTaskModelPickerProps['onChange'] = (next, isAutomatic) => {
      onChange(next, isAutomatic);
      setValue(next);
    };
    // The spread comes first, so `value` and `onChange` from a test's props can't replace the ones
    // of this page.
    return <NewTaskModelPicker {...props} value={value} onChange={change} />;
  }
  render(
    <AppServicesProvider value={app}>
      <Page />
    </AppServicesProvider>,
  );
  return { app, bodiesOf, onChange };
}

/**
 * Matches just the beginning, since the chosen agent, model and source follow in the button's
 * name.
 */
const chip = () => screen.getByRole('button', { name: /^Agent and model/ });
const row = (name: string | RegExp) => screen.findByRole('menuitemradio', { name });

it('takes a model with its source by keyboard alone, and remembers it as recent', async () => {
  const { app, bodiesOf, onChange } = open({ harness: 'claude_code', model: 'haiku' });
  await waitFor(() => expect(chip().textContent).toContain('Haiku'));
  // Before the menu opens, just the models of the chosen agent have been requested.
  expect(bodiesOf('catalog.ListModelChoices')).toEqual([{ harness: 'claude_code' }]);

  chip().focus();
  await userEvent.keyboard('{Enter}');
  // The menu starts at its last checked row. The agent's row is checked too but stands above the
  // models, so the focus lands on Haiku.
  await waitFor(() => expect(document.activeElement?.textContent).toBe('Haiku'));
  // The way up from Haiku leads to the source tabs, where the right arrow moves on to
  // Subscriptions.
  await userEvent.keyboard('{ArrowUp}{ArrowUp}{ArrowUp}{ArrowRight}');
  expect(document.activeElement?.textContent).toBe('Subscriptions');
  await userEvent.keyboard('{ArrowDown}{ArrowDown}{Enter}');

  const choice = { model: 'opus', source: 'user_subscription', provider: 'claude', ref: 'sa_1' };
  // A single call: model, source, provider and account arrive together, and false marks it as the
  // user's own pick.
  expect(onChange.mock.calls).toEqual([[{ harness: 'claude_code', ...choice }, false]]);
  // Picking closes the menu and returns the focus to the chip, so keyboard users don't lose their
  // place.
  expect([screen.queryByRole('menu'), document.activeElement]).toEqual([null, chip()]);
  // Storing the recent model is asynchronous and may finish after the menu has closed, hence the
  // wait.
  await waitFor(async () =>
    expect(await app.platform.storage.get('prefs', 'qd.recentModels')).toEqual(['opus']),
  );
});

it('gives another agent a model as soon as its models are known, and calls that automatic', async () => {
  const { onChange } = open({ harness: 'claude_code', model: 'opus' });
  await userEvent.click(chip());
  await userEvent.click(await row('Codex'));
  await waitFor(() => expect(onChange).toHaveBeenCalledTimes(2));
  // Choosing an agent is reported at once without a model, as its models aren't loaded yet. When
  // they arrive, the picker fills one in and passes true, which lets the caller tell this from a
  // pick by the user.
  expect(onChange.mock.calls.slice(-2)).toEqual([
    [{ harness: 'codex' }, false],
    [{ harness: 'codex', model: 'gpt-sol', source: 'gateway_issued' }, true],
  ]);
  // The menu stays open after a change of agent, so that the user can go on to choose a model.
  expect(screen.getByRole('menu')).toBeTruthy();
});

it('takes the agent along with a model that only that agent can run', async () => {
  const { onChange } = open({ harness: 'claude_code', model: 'opus' });
  await userEvent.click(chip());
  // The current agent has no models under this tab in the data above; Sol is listed here on behalf
  // of `codex`.
  await userEvent.click(screen.getByRole('tab', { name: 'BYOK' }));
  await userEvent.click(await row('Sol'));
  const choice = { harness: 'codex', model: 'gpt-sol', source: 'user_api_key', ref: 'k1' };
  // Agent and model change in one call, so no automatic pick follows that could replace the chosen
  // source.
  expect(onChange.mock.calls).toEqual([[choice, false]]);
});

it('opens when another screen asks for the picker of the next task', async () => {
  const { app } = open({ harness: 'claude_code' });
  await app.bus.call('account.openPicker', { sessionId: 's1' });
  // No session is named here, which is how a caller asks for the picker of the next task. The call
  // before it names one.
  await app.bus.call('account.openPicker', {});
  expect(await screen.findByRole('menu')).toBeTruthy();
});

it('reads the sources again once the user leaves the settings', async () => {
  const { app } = startFakeSessionApp();
  const invalidate = vi.spyOn(app.account, 'invalidate');
  const { ShellProvider } = accountsFeature;
  // A placeholder until the page renders and puts the router's navigation here, so that the test
  // can change the path from outside.
  let go = (_path: string) => {};
  function Page() {
    const navigate = useNavigate();
    go = (path) => void navigate(path);
    // `ShellProvider` is optional in the feature's type, hence the guard.
    return ShellProvider && <ShellProvider>page</ShellProvider>;
  }
  render(
    <AppServicesProvider value={app}>
      <MemoryRouter initialEntries={['/settings/account']}>
        <Page />
      </MemoryRouter>
    </AppServicesProvider>,
  );
  // Moving from one settings page to another doesn't count as leaving, so nothing is read again
  // yet.
  go('/settings/usage');
  await waitFor(() => expect(invalidate).not.toHaveBeenCalled());
  // This path is outside the settings, and it must cause exactly one invalidation.
  go('/');
  await waitFor(() => expect(invalidate).toHaveBeenCalledOnce());
});

it('asks before the costliest effort, and leaves the level below it until then', async () => {
  const { onChange } = open({ harness: 'codex', model: 'gpt-sol', effort: 'low' });
  await userEvent.click(await screen.findByRole('button', { name: 'Effort: Light' }));
  const slider = screen.getByRole('slider', { name: 'Effort' });
  expect(document.activeElement).toBe(slider);

  // End moves to the top level, which asks first. Cancelling reports nothing at all, so the effort
  // is still `low`.
  await userEvent.keyboard('{End}');
  await userEvent.click(screen.getByRole('button', { name: 'Cancel' }));
  expect(onChange).not.toHaveBeenCalled();

  const { width } = slider.getBoundingClientRect();
  // Ten pixels from the right edge falls on the top level. While the question is open, the level
  // below it, `high`, is already reported.
  await userEvent.click(slider, { position: { x: width - 10, y: 10 } });
  expect(onChange.mock.lastCall?.[0].effort).toBe('high');
  // The box is ticked before confirming, and this is what the last steps rely on.
  await userEvent.click(screen.getByRole('checkbox'));
  await userEvent.click(screen.getByRole('button', { name: 'Turn on Ultra' }));
  expect(onChange.mock.lastCall?.[0].effort).toBe('ultra');

  await userEvent.click(screen.getByRole('button', { name: 'Reset to default' }));
  // The same click as before now reports `ultra` directly, even after a reset to the default, and
  // no question with a checkbox appears.
  await userEvent.click(slider, { position: { x: width - 10, y: 10 } });
  expect(onChange.mock.lastCall?.[0].effort).toBe('ultra');
  expect(screen.queryByRole('checkbox')).toBeNull();
});
