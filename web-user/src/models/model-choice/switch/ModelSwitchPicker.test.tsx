import type { SwitchPreview } from '@qd/contracts/modelSwitch.ts';
import { fakeSession } from '@qd/core/testing/fixtures.ts';
import { render, screen, waitFor } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { initI18n } from '#kit/text/language.ts';
import '#kit/ui/theme/base.css';
import { startFakeSessionApp } from '#testing/fakeSessionApp.ts';
import { accountsFeature } from '../accounts/index.ts';
import { ModelSwitchPicker, type ModelSwitchPickerProps } from './ModelSwitchPicker.tsx';

beforeEach(() => void initI18n({ initial: 'en' }));

const model = (name: string, fields = {}) => ({
  ...{ name, display_name: name.toUpperCase(), vendor: 'anthropic', status: 'available' },
  ...{ tier: 'recommended', ...fields },
});

function open(props: Partial<ModelSwitchPickerProps> = {}) {
  const { app } = startFakeSessionApp({
    answers: {
      'account.GetModelConfig': () => ({ active_source: 'tolvenar' }),
      'catalog.ListManifests': () => ({
        items: ['codex', 'claude_code'].map((harness) => ({ harness, status: 'published' })),
      }),
      'catalog.ListModelChoices': ({ harness }) => ({
        groups: [
          harness === 'codex'
            ? { source: 'user_api_key', source_ref: 'k1', vendor: 'openai', models: [model('c')] }
            : { source: 'gateway_issued', models: [model('a'), model('b')] },
        ],
      }),
    },
  });
  accountsFeature.register?.(app);
  const answers: PromiseWithResolvers<SwitchPreview>[] = [];
  const onSwitch = vi.fn();
  const preview = vi.fn(() => {
    const answer = Promise.withResolvers<SwitchPreview>();
    answers.push(answer);
    return answer.promise;
  });
  const session = fakeSession({
    ...{ session_id: 's1', harness: 'claude_code', model: 'a' },
    ...{ credential_source: 'gateway_issued', reasoning_effort: 'high' },
  });
  render(
    <AppServicesProvider value={app}>
      <ModelSwitchPicker
        session={session}
        preview={preview}
        onSwitch={onSwitch}
        onEffort={vi.fn()}
        {...props}
      />
    </AppServicesProvider>,
  );
  return { app, answers, preview, onSwitch };
}

const chip = () => screen.getByRole('button', { name: /^Agent and model/ });
async function pick(name: string): Promise<void> {
  await userEvent.click(chip());
  await userEvent.click(await screen.findByRole('menuitemradio', { name }));
}

it('switches at once when the chat fits, with the effort that the service names', async () => {
  const { answers, preview, onSwitch } = open();
  await pick('A');
  expect(preview).not.toHaveBeenCalled();

  await pick('B');
  const request = { session_id: 's1', model: 'b', credential_source: 'gateway_issued' };
  expect(preview).toHaveBeenCalledWith(request);
  expect(chip().ariaBusy).toBe('true');
  answers[0]!.resolve({ compact_needed: false, effective_effort: 'low' });
  const change = { model: 'b', source: 'gateway_issued', effort: 'low' };
  await waitFor(() =>
    expect(onSwitch.mock.calls).toEqual([[{ ...change, switchedTo: 'B', compact: false }]]),
  );
});

it('forgets a switch that was called off, however its preview ends', async () => {
  const { answers, onSwitch } = open();
  await pick('B');
  await userEvent.click(chip());
  answers[0]!.resolve({ compact_needed: false });
  await userEvent.click(screen.getByRole('menuitemradio', { name: 'B' }));
  answers[1]!.reject(new Error('offline'));

  // Nobody knows whether the chat fits, so the user is asked.
  expect(await screen.findByRole('dialog', { name: 'Confirm model switch' })).toBeTruthy();
  expect(onSwitch).not.toHaveBeenCalled();
  expect(document.activeElement?.textContent).toBe('Compact and switch');
  await userEvent.keyboard('{Enter}');
  expect(onSwitch.mock.lastCall?.[0]).toMatchObject({ model: 'b', compact: true });
  expect(document.activeElement).toBe(chip());
});

it('doesn’t take the focus from whoever writes by then', async () => {
  const { answers } = open();
  await pick('B');
  const field = document.body.appendChild(document.createElement('textarea'));
  field.focus();
  answers[0]!.resolve({ compact_needed: true });
  expect(await screen.findByRole('dialog')).toBeTruthy();
  expect(document.activeElement).toBe(field);
  field.remove();
});

it('keeps the agent, and shows what only others can run as out of reach', async () => {
  const onNewTaskWithHarness = vi.fn();
  const { app } = open({ onNewTaskWithHarness });
  await app.bus.call('account.openPicker', { sessionId: 's2' });
  await app.bus.call('account.openPicker', { sessionId: 's1' });
  expect((await screen.findByRole('menuitemradio', { name: 'Claude Code' })).ariaDisabled).toBe(
    'true',
  );
  await userEvent.click(screen.getByRole('tab', { name: 'BYOK' }));
  expect((await screen.findByRole('menuitemradio', { name: 'C' })).ariaDisabled).toBe('true');

  await userEvent.click(screen.getByRole('menuitem', { name: 'New task with another harness' }));
  expect(onNewTaskWithHarness).toHaveBeenCalledWith('codex');
});
