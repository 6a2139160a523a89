import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { initMainLang } from '../i18n.ts';
import { createFakeGateway, type FakeGateway } from '../testing/fakeGateway.ts';
import { DesktopAuth, type DesktopAuthOptions } from './desktopAuth.ts';
import { SecretUnavailable, SecretUnreadable } from './secretStore.ts';

let gateway: FakeGateway;
let store: ReturnType<typeof createMemoryStore>;
let log: string[];
let changes: boolean[];
let nowMs: number;

beforeEach(() => {
  gateway = createFakeGateway();
  store = createMemoryStore();
  log = [];
  changes = [];
  nowMs = 0;
});
afterEach(() => initMainLang(['zh']));

/** `isBroken` makes writes fail. */
function createMemoryStore() {
  const memory = {
    value: null as string | null,
    isBroken: false,
    get: vi.fn(async () => memory.value),
    async set(value: string) {
      if (memory.isBroken) throw new Error('The disk is full.');
      memory.value = value;
    },
    async delete() {
      memory.value = null;
    },
  };
  return memory;
}

/** The user's browser: goes to the console, which sends it back with these fields. */
function browse(fields: Record<string, string> = { code: 'c1' }) {
  const visits: { begin: URL; page: Promise<Response> }[] = [];
  async function openExternal(url: string): Promise<void> {
    const begin = new URL(url);
    const query = (name: string): string => begin.searchParams.get(name) ?? '';
    gateway.challenge = query('code_challenge');
    const back = new URLSearchParams({ ...fields, state: query('state') }).toString();
    const page = fetch(`${query('redirect_uri')}?${back}`, { redirect: 'manual' });
    visits.push({ begin, page });
  }
  return { visits, openExternal };
}

function createAuth(options: Partial<DesktopAuthOptions> = {}): DesktopAuth {
  return new DesktopAuth({
    gatewayBase: 'https://gateway.test',
    consoleBase: 'https://console.test/app',
    deviceId: async () => 'device-1',
    deviceName: 'Desk',
    store,
    fetch: gateway.fetch,
    openExternal: browse().openExternal,
    onChange: (signedIn) => changes.push(signedIn),
    log: (message) => log.push(message),
    uptimeMs: () => nowMs,
    ...options,
  });
}

async function signedInAuth(options?: Partial<DesktopAuthOptions>): Promise<DesktopAuth> {
  const auth = createAuth(options);
  expect(await auth.startLogin()).toEqual({ ok: true, userId: 'u1' });
  return auth;
}

/** Signed in by a start, so that the first token needs a rotation. */
async function restartedAuth(options?: Partial<DesktopAuthOptions>): Promise<DesktopAuth> {
  await signedInAuth();
  const auth = createAuth(options);
  expect(await auth.restore()).toBe(true);
  gateway.calls.length = 0;
  changes.length = 0;
  return auth;
}

describe('signing in', () => {
  it('goes through the browser, which sees the end only once it is known', async () => {
    const { visits, openExternal } = browse();
    const auth = createAuth({ openExternal });
    const result = await auth.startLogin('google');

    expect(result).toEqual({ ok: true, userId: 'u1' });
    const [{ begin, page } = expect.unreachable()] = visits;
    expect(begin.origin + begin.pathname).toBe('https://console.test/app/desktop-auth');
    expect([...begin.searchParams.keys()]).toEqual([
      'mode',
      'provider',
      'client_id',
      'redirect_uri',
      'code_challenge',
      'code_challenge_method',
      'state',
      'device_id',
      'device_name',
      'platform',
      'lang',
    ]);
    expect((await page).headers.get('location')).toBe(
      'https://console.test/app/desktop-auth/done?result=success&lang=zh',
    );
    expect(changes).toEqual([true]);
    expect(store.value).toBe(gateway.refreshToken);
    expect(log.join()).not.toMatch(/refresh-|access-|h\./);
  });

  it.each<{ fields: Record<string, string>; result: object; page: string }>([
    { fields: { error: 'access_denied' }, result: { reason: 'denied' }, page: 'cancelled' },
    {
      fields: { error: 'server_error' },
      result: { reason: 'error', message: '登录未完成，请重试' },
      page: 'failed',
    },
    { fields: {}, result: { reason: 'error', message: '登录回调缺少授权码' }, page: 'failed' },
  ])('answers $result after the callback $fields', async ({ fields, result, page }) => {
    const { visits, openExternal } = browse(fields);
    expect(await createAuth({ openExternal }).startLogin()).toEqual({ ok: false, ...result });
    expect((await visits[0]!.page).headers.get('location')).toContain(`result=${page}&`);
  });

  it.each([
    { call: 'code', status: 400, message: '登录失败，请重试' },
    { call: 'exchange', status: 403, message: '这个账号没有开通工作台' },
    { call: 'exchange', status: 500, message: '登录失败，请重试' },
  ] as const)('tells why $call answered $status', async ({ call, status, message }) => {
    gateway.failures[call] = [status];
    const auth = createAuth();
    expect(await auth.startLogin()).toEqual({ ok: false, reason: 'error', message });
    expect([auth.signedIn, store.value, gateway.refreshToken]).toEqual([false, null, null]);
  });

  it.each([
    { platform: 'darwin', message: '无法在本机钥匙串保存登录状态，请检查钥匙串权限后重试' },
    { platform: 'linux', message: '无法在这台电脑上安全保存登录状态，请重试' },
  ] as const)('needs a place to keep it on $platform', async ({ platform, message }) => {
    store.isBroken = true;
    const auth = createAuth({ platform });
    expect(await auth.startLogin()).toEqual({ ok: false, reason: 'error', message });
    expect([auth.signedIn, gateway.refreshToken]).toEqual([false, null]);
  });

  it('says so when no browser opens, and no longer listens for one', async () => {
    initMainLang(['en']);
    let redirectUri = '';
    const openExternal = async (url: string) => {
      redirectUri = new URL(url).searchParams.get('redirect_uri')!;
      throw new TypeError('no browser');
    };
    const message = 'Couldn’t open your browser.';
    const result = await createAuth({ openExternal }).startLogin();
    expect(result).toEqual({ ok: false, reason: 'error', message });
    expect(log).toEqual(['[auth] 无法打开系统浏览器：TypeError']);
    await expect(fetch(redirectUri)).rejects.toThrow('fetch failed');
  });

  it('ends with a sign-out', async () => {
    const open = vi.fn(() => new Promise<void>(() => {}));
    const auth = createAuth({ openExternal: open });
    const signingIn = auth.startLogin();
    await vi.waitFor(() => expect(open).toHaveBeenCalled());
    await auth.signOut();
    expect(await signingIn).toEqual({ ok: false, reason: 'cancelled' });
  });

  it('gives way to the next sign-in', async () => {
    const { openExternal } = browse();
    const open = vi.fn(openExternal).mockImplementationOnce(() => new Promise(() => {}));
    const auth = createAuth({ openExternal: open });
    const first = auth.startLogin();
    await vi.waitFor(() => expect(open).toHaveBeenCalled());

    expect(await auth.startLogin()).toEqual({ ok: true, userId: 'u1' });
    expect(await first).toEqual({ ok: false, reason: 'cancelled' });
    expect(changes).toEqual([true]);
  });

  it.each(['code', 'exchange'] as const)(
    'leaves nothing when cancelled at the %s',
    async (call) => {
      const { visits, openExternal } = browse();
      const auth = createAuth({ openExternal });
      const release = gateway.hold(call);
      const signingIn = auth.startLogin();
      await vi.waitFor(() => expect(gateway.calls).toContain(call));
      auth.cancelLogin();
      release();

      expect(await signingIn).toEqual({ ok: false, reason: 'cancelled' });
      expect([auth.signedIn, store.value, gateway.refreshToken]).toEqual([false, null, null]);
      expect((await visits[0]!.page).headers.get('location')).toContain('result=cancelled&');
    },
  );
});

describe('tokens', () => {
  it('share one rotation and one exchange, also when forced', async () => {
    const auth = await restartedAuth();
    const tokens = await Promise.all(
      Array.from({ length: 10 }, (_, index) => auth.getToken(index % 2 === 1)),
    );
    expect(gateway.calls).toEqual(['refresh', 'exchange']);
    expect(new Set(tokens).size).toBe(1);

    expect(await auth.getToken()).toMatchObject({ access_token: tokens[0]!.access_token });
    nowMs = 541_000;
    expect((await auth.getToken())!.access_token).not.toBe(tokens[0]!.access_token);
    expect(await auth.getToken(true)).toMatchObject({ user_id: 'u1' });
    expect(gateway.calls).toEqual(['refresh', 'exchange', 'exchange', 'exchange']);
  });

  it('rotate each time while the gateway gives only short lives', async () => {
    gateway.accessLife = 10;
    const auth = await restartedAuth();
    await auth.getToken(true);
    await auth.getToken(true);
    expect(gateway.calls).toEqual(['refresh', 'exchange', 'refresh', 'exchange']);
  });

  it.each<{ failures: FakeGateway['failures']; fails: string | null; signedIn: boolean }>([
    { failures: { refresh: [0] }, fails: '网络不通，请稍后重试', signedIn: true },
    { failures: { refresh: ['lost'] }, fails: '网络不通，请稍后重试', signedIn: true },
    { failures: { refresh: [503] }, fails: '网关返回 503（invalid_grant）', signedIn: true },
    { failures: { refresh: [401] }, fails: null, signedIn: false },
    { failures: { exchange: [500] }, fails: '网关返回 500（invalid_grant）', signedIn: true },
    { failures: { exchange: [401, 401] }, fails: null, signedIn: false },
    { failures: { exchange: [403] }, fails: null, signedIn: false },
  ])('after $failures the user is signed in: $signedIn', async ({ failures, fails, signedIn }) => {
    const auth = await restartedAuth();
    gateway.failures = failures;
    if (fails === null) expect(await auth.getToken()).toBeNull();
    else await expect(auth.getToken()).rejects.toThrow(fails);

    expect(auth.signedIn).toBe(signedIn);
    expect(changes).toEqual(signedIn ? [] : [false]);
    expect(store.value === null).toBe(!signedIn);
    // Nothing was lost: the next request goes through.
    if (signedIn) expect(await auth.getToken()).not.toBeNull();
  });

  it('outlive a firewall that answers in the gateway’s place', async () => {
    const page = async () => new Response('<h1>Blocked</h1>', { status: 403 });
    const fetch = vi.fn(gateway.fetch).mockImplementationOnce(page);
    const auth = await restartedAuth({ fetch });
    await expect(auth.getToken()).rejects.toThrow('网络不通，请稍后重试');
    expect(await auth.getToken()).toMatchObject({ user_id: 'u1' });
  });

  it.each<{ call: 'refresh' | 'exchange'; answer: string; failures: number[] }>([
    { call: 'refresh', answer: 'refusal', failures: [401] },
    { call: 'exchange', answer: 'refusal', failures: [403] },
    { call: 'exchange', answer: 'token', failures: [] },
  ])(
    'of an earlier sign-in change nothing: a late $answer at $call',
    async ({ call, failures }) => {
      const auth = await restartedAuth();
      gateway.failures[call] = failures;
      const release = gateway.hold(call);
      const token = auth.getToken();
      await vi.waitFor(() => expect(gateway.calls).toContain(call));
      // Only this one answer is late.
      gateway.hold(call)();
      await auth.signOut();
      expect(await auth.startLogin()).toMatchObject({ ok: true });

      release();
      expect(await token).toBeNull();
      expect([auth.signedIn, store.value]).toEqual([true, gateway.refreshToken]);
    },
  );

  it('outlive one refusal of the access token', async () => {
    const auth = await restartedAuth();
    gateway.failures.exchange = [401];
    expect(await auth.getToken()).not.toBeNull();
    expect(gateway.calls).toEqual(['refresh', 'exchange', 'refresh', 'exchange']);
  });
});

describe('the refresh token', () => {
  it('is not used while the store could not keep the next one', async () => {
    const auth = await restartedAuth();
    store.isBroken = true;
    await expect(auth.getToken()).rejects.toThrow('本机登录凭据暂时无法保存，稍后重试');
    expect(gateway.calls).toEqual([]);

    store.isBroken = false;
    expect(await auth.getToken()).not.toBeNull();
  });

  it.each([
    { when: 'the next request', write: (auth: DesktopAuth) => auth.getToken() },
    { when: 'the end of the run', write: (auth: DesktopAuth) => auth.persistUnsaved() },
  ])('reaches the store at $when when its write failed', async ({ write }) => {
    const auth = await restartedAuth();
    const release = gateway.hold('refresh');
    const token = auth.getToken();
    await vi.waitFor(() => expect(gateway.calls).toContain('refresh'));
    store.isBroken = true;
    release();
    expect(await token).not.toBeNull();
    expect(store.value).not.toBe(gateway.refreshToken);

    store.isBroken = false;
    await write(auth);
    expect(store.value).toBe(gateway.refreshToken);
  });

  it('reaches the store before the app ends in the middle of a rotation', async () => {
    const auth = await restartedAuth();
    const release = gateway.hold('refresh');
    const token = auth.getToken();
    await vi.waitFor(() => expect(gateway.calls).toContain('refresh'));
    const ending = auth.persistUnsaved();
    release();
    await ending;
    expect(store.value).toBe(gateway.refreshToken);
    await token;
  });

  it('is revoked when it arrives after the user has signed out', async () => {
    const auth = await restartedAuth();
    const release = gateway.hold('refresh');
    const token = auth.getToken();
    await vi.waitFor(() => expect(gateway.calls).toContain('refresh'));
    await auth.signOut();
    release();

    expect(await token).toBeNull();
    await vi.waitFor(() => expect(gateway.refreshToken).toBeNull());
    expect([store.value, changes]).toEqual([null, [false]]);
  });

  it.each([
    { problem: new SecretUnreadable({}), kept: null },
    { problem: new SecretUnavailable({}), kept: 'refresh-0' },
  ])('of an earlier run is kept after "$problem.message": $kept', async ({ problem, kept }) => {
    store.value = 'refresh-0';
    store.get.mockRejectedValueOnce(problem);
    const auth = createAuth();
    expect(await auth.restore()).toBe(false);
    expect([auth.signedIn, store.value, changes]).toEqual([false, kept, []]);
  });
});
