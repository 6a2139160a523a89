import type { Fetch } from '@qd/browser/http.ts';
import type { ApiAuth, KelvaneToken } from '@qd/core/platform/auth.ts';
import { createFakeScheduler, settlePromises } from '@qd/core/testing/fakeScheduler.ts';
import { createFakeSockets } from '@qd/core/testing/fakeSocket.ts';
import { beforeEach, expect, it, vi } from 'vitest';
import { clearWebAuth, setWebToken } from '../platform/auth/webAuthStore.ts';
import { initI18n } from '#kit/text/language.ts';
import { createServices, type ServicesOptions } from './createServices.ts';
import { PROJECT_STATE_EVENT, STANDALONE_STATE_EVENT } from './userEvents.ts';

const token: KelvaneToken = { access_token: 'a', expires_at: Infinity, user_id: 'u1' };
const refusal = (status: number, code: string, details?: object) => () =>
  Response.json({ code, details }, { status });

function startServices(answer: () => Response, options: Partial<ServicesOptions> = {}) {
  const stopAuth = vi.fn();
  const auth = {
    mode: 'token',
    getToken: vi.fn(async (): Promise<KelvaneToken | null> => token),
    refresh: vi.fn(async () => false),
    onUnauthenticated: vi.fn(),
    onChange: () => stopAuth,
  } satisfies ApiAuth;
  const fetchImpl = vi.fn<Fetch>(async () => answer());
  const sockets = createFakeSockets();
  const services = createServices({
    apiBase: 'https://cloud.example/api/',
    auth,
    fetchImpl,
    deviceId: () => 'd1',
    socketFactory: sockets.factory,
    scheduler: createFakeScheduler(),
    ...options,
  });

  async function connect() {
    services.socket().open();
    await settlePromises();
    sockets.latest.accept();
    await settlePromises();
    return sockets.latest;
  }
  return { services, auth, stopAuth, fetchImpl, sockets, connect };
}

beforeEach(() => {
  clearWebAuth();
  initI18n({ initial: 'en' });
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.spyOn(console, 'debug').mockReturnValue();
});

it('asks for the interface’s language and notes a failure once for all who asked', async () => {
  const { services, fetchImpl } = startServices(refusal(404, 'NOT_FOUND'));
  const calls = [services.call('account.GetMe', {}), services.call('account.GetMe', {})];

  expect(await Promise.allSettled(calls)).toMatchObject([
    { reason: { code: 'NOT_FOUND' } },
    { reason: { code: 'NOT_FOUND' } },
  ]);
  const [[url, init]] = fetchImpl.mock.calls as [Parameters<Fetch>];
  expect(url).toBe('https://cloud.example/api/v1/me');
  expect(new Headers(init?.headers).get('Accept-Language')).toBe('en');
  expect(vi.mocked(console.warn).mock.calls).toEqual([
    ['[diag] api account.GetMe 失败 status=404 code=NOT_FOUND'],
  ]);
});

it('refreshes once for failing calls and the realtime connection', async () => {
  const { services, auth, connect } = startServices(refusal(401, 'UNAUTHENTICATED'));
  auth.getToken.mockResolvedValueOnce(null);
  const socket = await connect();
  const renewal = Promise.withResolvers<boolean>();
  auth.refresh.mockReturnValue(renewal.promise);

  socket.send({ type: 'error', data: { code: 'UNAUTHENTICATED', details: { reason: 'expired' } } });
  const calls = Promise.allSettled([
    services.call('account.GetMe', {}),
    services.call('workspace.Get', {}),
  ]);
  await settlePromises();
  renewal.resolve(false);
  await calls;

  // Null says that the handshake had no token; nothing would condemn the one held now.
  expect(auth.refresh.mock.calls).toEqual([[null, { reason: 'expired' }]]);

  await expect(services.call('account.GetMe', {})).rejects.toMatchObject({
    code: 'UNAUTHENTICATED',
  });
  expect(auth.refresh).toHaveBeenCalledTimes(2);
});

it('connects with the token of the page, beside the API', async () => {
  const { services, connect } = startServices(() => Response.json({}));
  setWebToken(token);
  const { url, sent } = await connect();

  expect(url).toBe('wss://cloud.example/api/v1/ws');
  expect(services.server).toBe('cloud.example');
  expect(sent[0]).toMatchObject({
    type: 'connect',
    data: { token: 'a', device_id: 'd1', client_version: 'web-user/0.1.0' },
  });
});

it('tells when a call needs the paid plan, also when a listener fails', async () => {
  const details = { reason: 'no_subscription', plan_id: 'plus' };
  const { services } = startServices(refusal(402, 'PLAN_REQUIRED', details));
  const listener = vi.fn(() => {
    throw new Error('broken');
  });
  services.planRequired.subscribe(listener);

  await expect(services.call('session.CreateSession', {})).rejects.toMatchObject({
    code: 'PLAN_REQUIRED',
  });
  expect(listener.mock.calls).toEqual([
    [{ op: 'session.CreateSession', reason: 'no_subscription', planId: 'plus' }],
  ]);
});

it.each(['codex', undefined])('tells that a model of %s was refused', async (harness) => {
  const details = { reason: 'model_choice_unavailable', harness };
  const { services } = startServices(refusal(400, 'INVALID_ARGUMENT', details));
  const listener = vi.fn();
  services.modelChoiceRejected.subscribe(() => {
    throw new Error('broken');
  });
  services.modelChoiceRejected.subscribe(listener);

  await expect(services.call('session.CreateSession', {})).rejects.toThrow();
  expect(listener.mock.calls).toEqual([[harness]]);
});

it('hands events for the user to those who follow their type', async () => {
  const { services, connect } = startServices(() => Response.json({}));
  const socket = await connect();
  const listener = vi.fn();
  const types = ['inbox.changed', STANDALONE_STATE_EVENT, PROJECT_STATE_EVENT];
  for (const type of types) services.userEvents.on(type, listener);

  const standalone = { standalone: true };
  const event = (data: object) =>
    socket.send({ type: 'event', data: { type: 'idle', payload: {}, ...data } });
  event({ stream: 'user', type: 'inbox.changed', session_id: '' });
  event({ stream: 'user', type: 'other' });
  event({ stream: 'session_state', payload: standalone, session_id: 's1' });
  event({ stream: 'session_state', payload: { session_id: 's2' } });
  event({ stream: 'session_state' });

  expect(listener.mock.calls).toEqual([
    [{ event_type: 'inbox.changed', payload: {} }],
    [{ event_type: STANDALONE_STATE_EVENT, payload: standalone, session_id: 's1' }],
    [{ event_type: PROJECT_STATE_EVENT, payload: { session_id: 's2' }, session_id: 's2' }],
  ]);
});

it('leaves nothing behind', async () => {
  const { services, stopAuth, connect } = startServices(() => Response.json({}));
  const socket = await connect();
  const client = services.socket();

  services.dispose();
  services.dispose();

  expect(stopAuth).toHaveBeenCalledOnce();
  expect(socket.closed).toMatchObject({ code: 1000 });
  expect(services.socket()).not.toBe(client);
});
