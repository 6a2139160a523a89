import type { ConnectorAccess } from '@qd/contracts/connector.ts';
import { ApiError } from '@qd/core/api/errors.ts';
import { act, render, screen } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { SettingsEnvProvider, type SettingsEnv } from '#app/settingsEnv.ts';
import { initI18n } from '#kit/text/language.ts';
import { ConnectorAccessSheet } from './ConnectorAccessSheet.tsx';

const usual = { enabled: true, granted: true, mutable: true };
const ACCESS: ConnectorAccess = {
  ...{ status: 'active', revision: 3, account: { label: 'ann' } },
  tools: [
    { id: 'read', label: { zh: '读', en: 'Read' }, description: '<b>All</b>', ...usual },
    { id: 'push', label: 'Push', ...usual, mutable: false },
    { id: 'ask', label: 'Ask', ...usual, enabled: false, granted: false },
    { id: 'send', label: 'Send', reason: { en: 'Off today' }, ...usual, granted: false },
  ],
};

type Answer = (body: Record<string, unknown>) => unknown;

async function openSheet(answers: Record<string, Answer> = {}, access = ACCESS) {
  const calls: object[] = [];
  const all: Record<string, Answer> = { 'connector.GetConnectorAccess': () => access, ...answers };
  const call = async (operation: string, body: Record<string, unknown>) => {
    calls.push({ operation, ...body });
    return all[operation]?.(body);
  };
  const [onClose, onRevoked, onGrant] = [vi.fn(), vi.fn(), vi.fn()];
  render(
    <SettingsEnvProvider value={{ call } as unknown as SettingsEnv}>
      <ConnectorAccessSheet
        connectorRef="c1"
        provider="gmail"
        name="Gmail"
        logo={null}
        desc="Mail"
        onClose={onClose}
        onRevoked={onRevoked}
        onGrant={onGrant}
      />
    </SettingsEnvProvider>,
  );
  await act(async () => {});
  return { calls, onClose, onRevoked, onGrant };
}

const press = (name: string) => act(async () => screen.getByRole('button', { name }).click());
const alert = () => screen.getByRole('alert').textContent;
const switches = () =>
  screen
    .getAllByRole<HTMLButtonElement>('switch')
    .map((one) => [one.ariaChecked, one.disabled, one.closest('.srow')!.textContent]);
const refuse = (reason?: string) => () => {
  throw new ApiError('CONFLICT', 'x', 409, { code: 'CONFLICT', details: { reason } });
};

beforeEach(() => void initI18n({ initial: 'en' }));

it('shows what the account brings, and why some of it can’t be switched', async () => {
  await openSheet();
  expect(screen.getByText('3 of 4 enabled')).toBeVisible();
  expect(switches()).toEqual([
    ['true', false, 'Read<b>All</b>'],
    ['true', true, 'PushThis permission cannot be changed'],
    ['false', true, 'AskNot granted for this account'],
    ['true', true, 'SendOff today'],
  ]);
});

it('moves a switch when the service has said so, and can’t be left before', async () => {
  const answer = Promise.withResolvers<ConnectorAccess>();
  const { calls, onClose } = await openSheet({
    'connector.SetConnectorTool': () => answer.promise,
  });
  const [read] = screen.getAllByRole('switch');
  read!.focus();
  await userEvent.keyboard('{Enter}');
  expect(calls.at(-1)).toEqual({
    ...{ operation: 'connector.SetConnectorTool', connector_ref: 'c1', tool_id: 'read' },
    ...{ enabled: false, revision: 3 },
  });
  expect(switches()[0]).toEqual(['true', true, 'Read<b>All</b>']);
  await userEvent.keyboard('{Escape}');
  expect(onClose).not.toHaveBeenCalled();

  const [tool, ...others] = ACCESS.tools;
  await act(async () =>
    answer.resolve({ ...ACCESS, revision: 4, tools: [{ ...tool!, enabled: false }, ...others] }),
  );
  expect(switches()[0]).toEqual(['false', false, 'Read<b>All</b>']);
  expect(read).toHaveFocus();
  await userEvent.keyboard('{Escape}');
  expect(onClose).toHaveBeenCalledOnce();
});

it.each([
  ['revision_mismatch', 'Access changed elsewhere and was reloaded. Try again.', 2],
  ['tool_not_mutable', 'This permission can’t be changed.', 1],
  [undefined, 'Change wasn’t saved. Reload access and try again.', 1],
])('answers a refusal for %s with "%s"', async (reason, text, loadCount) => {
  const { calls } = await openSheet({ 'connector.SetConnectorTool': refuse(reason) });
  await act(async () => screen.getAllByRole('switch')[0]!.click());
  expect(alert()).toContain(text);
  expect(switches()[0]).toEqual(['true', false, 'Read<b>All</b>']);
  const loads = calls.filter((one) => 'operation' in one && /Get/.test(String(one.operation)));
  expect(loads).toHaveLength(loadCount);
});

it('disconnects after a question, with the state that the user has seen', async () => {
  let refusals = 1;
  const { calls, onRevoked } = await openSheet({
    'connector.Revoke': () => (refusals-- > 0 ? refuse('revision_mismatch')() : undefined),
  });
  await press('Disconnect');
  expect(screen.getByText('Disconnect Gmail?')).toBeVisible();
  await press('Disconnect');
  expect(alert()).toContain('Access changed elsewhere');
  expect([onRevoked.mock.calls.length, switches().length]).toEqual([0, 4]);

  await press('Disconnect');
  await press('Disconnect');
  expect(calls.at(-1)).toEqual({
    ...{ operation: 'connector.Revoke', connector_ref: 'c1', revision: 3 },
  });
  expect(onRevoked).toHaveBeenCalledOnce();
});

it('leads to a new authorization where access has ended', async () => {
  const { onGrant } = await openSheet({}, { ...ACCESS, status: 'reauth' });
  expect(switches()[0]).toEqual(['true', true, 'ReadReconnect required']);
  await press('Reconnect');
  expect(onGrant).toHaveBeenCalledWith(true);
});

it('can be tried again when the access can’t be loaded', async () => {
  let isDown = true;
  await openSheet({ 'connector.GetConnectorAccess': () => (isDown ? refuse()() : ACCESS) });
  expect(alert()).toContain('Couldn’t load granted access: x');
  expect(screen.getByRole('button', { name: 'Disconnect' })).toBeDisabled();
  isDown = false;
  await press('Reload access');
  expect([screen.queryByRole('alert'), switches().length]).toEqual([null, 4]);
});
