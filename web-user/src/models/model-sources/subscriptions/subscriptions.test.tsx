/*
 * Drives the subscriptions section in a real browser page against a mocked service, from adding an
 * account to renaming and disconnecting one. A test hands its canned answers to a helper that
 * renders the section, and then reads back the recorded calls that change something. Signing in
 * takes many steps, so one helper walks through them and returns what was called afterwards.
 * Clicks and answers run inside act, so the page has settled before the next check looks at it.
 */
import type { ModelConfig, SubscriptionAccount } from '@qd/contracts/models.ts';
import type { SubscriptionLogin } from '@qd/contracts/modelSources.ts';
import { ApiError } from '@qd/core/api/errors.ts';
import { act, fireEvent, render, screen, within } from '@testing-library/react';
import { useState } from 'react';
import { beforeEach, expect, it, vi } from 'vitest';
import { page } from 'vitest/browser';
import { PlatformProvider } from '#app/platform/PlatformProvider.tsx';
import { SettingsEnvProvider, type SettingsEnv } from '#app/settingsEnv.ts';
import { initI18n } from '#kit/text/language.ts';
import { ToastProvider } from '#kit/ui/index.ts';
import { fakePlatform } from '#testing/fakePlatform.ts';
import { SubscriptionsSection } from './SubscriptionsSection.tsx';

/**
 * The default account, which has to sign in again. The accounts below are spread from it, so a
 * change here reaches them too.
 */
const WORK: SubscriptionAccount = {
  ...{ account_id: 'sa_work', name: 'Work', provider: 'chatgpt', state: 'needs_reauth' },
  ...{ is_default: true, account_hint: 'lin@…' },
};
/**
 * Takes the provider, hint and state from the account above. It needs a new sign-in as well,
 * unless a test sets another state.
 */
const HOME: SubscriptionAccount = {
  ...WORK,
  account_id: 'sa_home',
  name: 'Home',
  is_default: false,
};
/**
 * A marker that is easy to find: both pasted addresses carry it, and the page's markup must not.
 */
const CODE = 'hunter2-hunter2';
/**
 * The one model in the catalogue. Its access entry names the provider of the accounts above, so it
 * passes the filter for a new account's background model.
 */
const LUNA = { name: 'gpt-6.1-luna', subscription_access: [{ provider: 'chatgpt' }] };

type Answers = Record<string, (body: Record<string, unknown>) => unknown>;

/**
 * A test's own answers are spread last and replace the defaults of the same operation.
 */
function show(subscriptions: SubscriptionAccount[], answers: Answers = {}) {
  const all: Answers = {
    'assistant.GetAssistantModels': () => ({ items: [] }),
    'catalog.ListModels': () => ({ items: [LUNA] }),
    ...answers,
  };
  // An operation without an answer resolves to undefined. As the function is async, an answer that
  // throws becomes a rejected call, just as a failed request would.
  const call = vi.fn(async (operation: string, body: Record<string, unknown>) =>
    all[operation]?.(body),
  );
  render(
    <PlatformProvider platform={fakePlatform()}>
      <SettingsEnvProvider value={{ call } as unknown as SettingsEnv}>
        <ToastProvider>
          <Stage subscriptions={subscriptions} />
        </ToastProvider>
      </SettingsEnvProvider>
    </PlatformProvider>,
  );
  // Goes by the operation's name and leaves out plain reads such as the model list, so tests can
  // compare the whole list of changes.
  const changes = () =>
    call.mock.calls.filter(([operation]) => /Set|Rename|Disconnect|Login/.test(operation));
  return { changes };
}

/**
 * Holds the state that the section's parent would hold, so an answer passed to setCfg shows up in
 * the rows. Reloading puts both accounts in the list, whatever was there before.
 */
function Stage({ subscriptions }: ModelConfig) {
  const [cfg, setCfg] = useState<ModelConfig>({
    subscriptions: subscriptions ?? [],
    available_providers: ['chatgpt', 'claude'],
  });
  const [picking, setPicking] = useState(false);
  return (
    <>
      <button onClick={() => setPicking(true)}>Add</button>
      <SubscriptionsSection
        cfg={cfg}
        setCfg={setCfg}
        picking={picking}
        open
        harnessOf={() => undefined}
        onPicking={setPicking}
        reload={async () => setCfg({ ...cfg, subscriptions: [WORK, HOME] })}
      />
    </>
  );
}

/**
 * The async act also lets promises that the click has set off settle, so answers that come at once
 * are already on the page.
 */
const press = (name: string, inside: HTMLElement = document.body) =>
  act(async () => within(inside).getByRole('button', { name }).click());
const rowOf = (name: string) => screen.getByText(name).closest<HTMLElement>('.srow')!;

beforeEach(() => initI18n({ initial: 'en' }));

/** Adds an account called “Work”, as far as the sign-in's answer to the pasted code. */
async function connect(login: Partial<SubscriptionLogin>) {
  // The login is spread last, so an explicit undefined in it takes away the account or the name.
  const started = { login_id: '1', account_id: 'sa_work', name: 'Work', ...login };
  // Used up in order: the first code sent is refused with a conflict, the second one succeeds.
  const answers = [
    () => Promise.reject(new ApiError('CONFLICT', 'No', 409)),
    () => ({ ...started, status: 'succeeded' }),
  ];
  // Both accounts are in the list, so a login that names none must be matched by its name, not by
  // its position.
  const { changes } = show([], {
    'account.GetModelConfig': () => ({ subscriptions: [HOME, WORK] }),
    'account.StartSubscriptionLogin': () => ({ ...started, status: 'awaiting_code' }),
    'account.SubmitSubscriptionLoginCode': () => answers.shift()?.(),
  });
  await press('Add');
  // The spaces must be gone from the request, which is checked below for plain “Work”.
  fireEvent.change(screen.getByRole('textbox', { name: 'Name' }), { target: { value: ' Work ' } });
  await press('Continue');
  await act(async () => screen.getByRole('checkbox', { name: 'I understand and agree' }).click());
  await press('Continue');

  const field = screen.getByRole<HTMLInputElement>('textbox', { name: 'Callback URL' });
  // An address of another host is refused on the page itself: the calls compared below hold two
  // submissions, and neither is this one.
  fireEvent.change(field, { target: { value: `https://elsewhere.example/?code=${CODE}&state=1` } });
  await press('Submit');
  expect(screen.getByRole('alert').textContent).toMatch(/^This isn’t the sign-in callback/);
  const code = `http://localhost:1455/auth/callback?code=${CODE}&state=1`;
  fireEvent.change(field, { target: { value: ` ${code} ` } });
  // Markup shows attributes but not what a field holds at the moment, so this fails once the code
  // is written into an attribute or a text.
  expect(document.documentElement.outerHTML).not.toContain(CODE);
  await press('Submit');
  expect(screen.getByRole('alert').textContent).toMatch(/^The sign-in status changed/);
  // After a refusal the field is empty and has the focus, ready for a fresh address.
  expect([field.value, document.activeElement]).toEqual(['', field]);
  fireEvent.change(field, { target: { value: code } });
  await press('Submit');
  await vi.waitFor(() => expect(screen.queryByRole('dialog')).toBeNull());
  // Both submissions look the same, although the first was typed with spaces around it.
  const submission = ['account.SubmitSubscriptionLoginCode', { login_id: '1', code }];
  expect(changes().slice(0, 3)).toMatchObject([
    ['account.StartSubscriptionLogin', { new_account: true, name: 'Work' }],
    submission,
    submission,
  ]);
  // Drops the start and the two submissions. What remains is what the finished sign-in set off.
  return changes().slice(3);
}

// In the first case the answer tells the account and its name. In the second it tells neither, and
// the list of accounts has to be read.
it.each([
  ['named', {}],
  ['found by its name', { account_id: undefined, name: undefined }],
])('lets a new account do background work with the chosen model: %s', async (_how, login) => {
  expect(await connect(login)).toEqual([
    ['account.SetSubscriptionAssistantModel', { account_id: 'sa_work', model: 'gpt-6.1-luna' }],
  ]);
  await screen.findByText(/^Connected Work/);
});

// “Work” was asked for but “Home” came back. The names differ, so no model is saved, yet the
// dialog still ends with the account that was connected.
it('gives the model chosen for one account to no other whose sign-in was under way', async () => {
  expect(await connect({ account_id: 'sa_home', name: 'Home' })).toEqual([]);
  await screen.findByText('Connected Home (lin@…)');
});

it('offers each account what its state asks for', async () => {
  // Narrow windows leave out what can't be pressed.
  await page.viewport(1200, 800);
  const active = { ...HOME, state: 'active' };
  // The third account shares the name “Home” but is being disconnected, which must turn off its
  // button for the default.
  const { changes } = show([WORK, active, { ...active, account_id: 'sa_3', disconnecting: true }], {
    'account.SetDefaultSubscription': () => ({ subscriptions: [{ ...active, is_default: true }] }),
  });
  // Leaves out the row's first button and marks the disabled ones, so one comparison covers
  // labels, order and state.
  const buttonsOf = (row: HTMLElement) =>
    within(row)
      .getAllByRole<HTMLButtonElement>('button')
      .slice(1)
      .map(
        (button) => `${button.ariaLabel ?? button.textContent}${button.disabled ? ' (off)' : ''}`,
      );
  expect(Array.from(document.querySelectorAll<HTMLElement>('.srow'), buttonsOf)).toEqual([
    ['Reconnect', 'Rename Work', 'Disconnect'],
    ['Make default', 'Rename Home', 'Disconnect'],
    ['Make default (off)', 'Rename Home', 'Disconnect'],
  ]);
  // Picked by position, as two rows are called “Home” and a search by text would throw on both.
  await press('Make default', document.querySelectorAll<HTMLElement>('.srow')[1]);
  expect(changes()).toEqual([['account.SetDefaultSubscription', { account_id: 'sa_home' }]]);
  await screen.findByText('Home is now the default ChatGPT account');
});

it('takes no name that another account has, and tells why the service refuses one', async () => {
  const details = { reason: 'name_taken' };
  show([WORK, HOME], {
    'account.RenameSubscription': () => {
      throw new ApiError('CONFLICT', 'No', 409, { code: 'CONFLICT', details });
    },
  });
  await press('Rename Home', rowOf('Home'));
  const field = screen.getByRole('textbox', { name: 'Name' });
  const save = screen.getByRole<HTMLButtonElement>('button', { name: 'Save' });
  const taken = 'Another subscription already uses this name';
  // Differs from “Work” in case alone and still counts as taken, before anything is sent.
  fireEvent.change(field, { target: { value: 'WORK' } });
  screen.getByText(taken);
  expect(save.disabled).toBe(true);
  // Free as far as the page knows, so it can be saved. The refusal then comes from the service and
  // shows the same text.
  fireEvent.change(field, { target: { value: 'Studio' } });
  expect(screen.queryByText(taken)).toBeNull();
  await act(async () => save.click());
  screen.getByText(taken);
  expect(save.disabled).toBe(true);
});

it('keeps the dialog while a name is saved: the answer would close the next one', async () => {
  // Stays open until the test resolves it, so Cancel and Close are pressed while the name is still
  // being saved.
  const answer = Promise.withResolvers<ModelConfig>();
  show([WORK, HOME], { 'account.RenameSubscription': () => answer.promise });
  await press('Rename Home', rowOf('Home'));
  const field = screen.getByRole('textbox', { name: 'Name' });
  fireEvent.change(field, { target: { value: 'Studio' } });
  await press('Save');
  await press('Cancel');
  await press('Close');
  screen.getByRole('dialog');
  await act(async () => answer.resolve({ subscriptions: [WORK, { ...HOME, name: 'Studio' }] }));
  expect(screen.queryByRole('dialog')).toBeNull();
  rowOf('Studio');
});

it('goes on with the next account when one is disconnected', async () => {
  show([WORK, HOME], { 'account.DisconnectSubscription': () => ({ subscriptions: [HOME] }) });
  const button = within(rowOf('Work')).getByRole('button', { name: 'Disconnect' });
  // A click from a script doesn't move the focus, so it is set by hand. Its button then goes away
  // with the row.
  button.focus();
  await act(async () => button.click());
  await screen.findByText('Disconnected Work');
  expect(rowOf('Home').contains(document.activeElement)).toBe(true);
});
