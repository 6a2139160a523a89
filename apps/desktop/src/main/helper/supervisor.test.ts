import type { HelperEvent, HelperStatus } from '@qd/core/ipc/records.ts';
import type { KelvaneToken } from '@qd/core/platform/auth.ts';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import {
  fakeHelperProcess,
  type FakeHelperProcess,
  type HelperScript,
} from '../testing/fakeHelperProcess.ts';
import { createSupervisor, type SupervisorOptions } from './supervisor.ts';

const never = () => new Promise<never>(() => {});
const tokenOf = (user_id: string, name = 'a', lifeMs = 3_600_000): KelvaneToken => ({
  access_token: `${user_id}-${name}`,
  expires_at: Date.now() + lifeMs,
  user_id,
});

beforeEach(() => {
  vi.useFakeTimers({ now: 1_000_000 });
});
afterEach(() => {
  vi.useRealTimers();
});

function setUp(script: HelperScript = {}, own: Partial<SupervisorOptions> = {}) {
  const processes: FakeHelperProcess[] = [];
  const told: string[] = [];
  const batches: HelperEvent[][] = [];
  const log: string[] = [];
  const memory = { key: undefined as string | undefined };
  const token = vi.fn<SupervisorOptions['token']>(async () => tokenOf('u1'));
  const supervisor = createSupervisor({
    spawn() {
      const process = fakeHelperProcess({ 'helper.init': () => ({ version: '1.2' }), ...script });
      processes.push(process);
      return process;
    },
    init: async () => ({
      data_dir: '/data/helper',
      client_device_id: 'd1',
      device_name: 'Mine',
      client_version: 'desktop/1.0.0',
      platform: 'linux',
      kelvane_base: 'https://service.test',
    }),
    token,
    registration: {
      load: async () => memory.key,
      async save(key) {
        memory.key = key;
      },
    },
    probe: false,
    onStatus: (status: HelperStatus) => told.push(status.state),
    onEvents: (events) => batches.push(events),
    log: (line) => log.push(line),
    ...own,
  });
  const methods = () => processes.at(-1)!.requests.map((request) => request.split(' ')[0]);
  return { supervisor, processes, told, batches, log, memory, token, methods };
}

const settle = (ms = 0) => vi.advanceTimersByTimeAsync(ms);

describe('requests', () => {
  it('start the program, which gets its parameters and the token first', async () => {
    const { supervisor, processes, told } = setUp({ 'devices.list': () => ({ devices: [] }) });
    expect(await supervisor.request('devices.list')).toEqual({ devices: [] });
    expect(supervisor.status()).toEqual({ state: 'started', version: '1.2' });
    expect(told).toEqual(['starting', 'started']);
    expect(processes[0]!.requests).toEqual([
      expect.stringMatching(/^helper\.init \{"data_dir":"\/data\/helper",/),
      'auth.set {"access_token":"u1-a","expires_at":4600000,"user_id":"u1"}',
      'devices.register {"refresh":true}',
      'devices.list',
    ]);
  });

  it('fail with the program’s own code and reason', async () => {
    const { supervisor } = setUp({
      'sync.status': () => {
        throw { code: 'CONFLICT', message: 'taken', details: { reason: 'folder' } };
      },
      'devices.list': () => {
        throw {};
      },
    });
    await expect(supervisor.request('sync.status')).rejects.toMatchObject({
      code: 'CONFLICT',
      message: 'CONFLICT: taken [reason=folder]',
    });
    await expect(supervisor.request('devices.list')).rejects.toThrow(/^HELPER_ERROR: $/);
  });

  it('wait for nothing for ever', async () => {
    const { supervisor, processes, log } = setUp({ 'devices.list': never });
    const unanswered = expect(supervisor.request('devices.list')).rejects.toThrow(
      'HELPER_TIMEOUT: devices.list 超时',
    );
    await settle(120_000);
    await unanswered;

    const cutOff = expect(supervisor.request('devices.list')).rejects.toThrow(
      'HELPER_EXITED: helper 已退出',
    );
    await settle();
    processes[0]!.exit();
    await cutOff;

    const hung = setUp({ 'helper.init': never });
    const notReady = expect(hung.supervisor.request('devices.list')).rejects.toThrow(
      'HELPER_NOT_READY: helper 30 秒内没有就绪',
    );
    await settle(30_000);
    await notReady;
    expect(hung.log).toEqual([
      '[helper] devices.list 等待就绪超过 30 秒，放弃这次请求（卡在 helper.init，状态 starting）',
    ]);
    expect(log.filter((line) => line.includes('等待就绪'))).toEqual([]);
  });

  it('ignore what is no answer to them', async () => {
    const { supervisor, processes, log } = setUp({ 'devices.list': never });
    const request = supervisor.request('devices.list');
    await settle();
    for (const line of ['', 'Debugger attached.', [1], { id: 99, result: 1 }, { id: '4' }]) {
      processes[0]!.say(line);
    }
    processes[0]!.say({ id: 4, result: 'yes' });
    expect(await request).toBe('yes');
    expect(log).toEqual(['[helper] stdout 上不是 JSON 的一行，已忽略']);
  });
});

describe('a program that ends by itself', () => {
  it('is started again after 1, 2, 4 and 8 s, until the fifth time within a minute', async () => {
    const { supervisor, processes, told } = setUp();
    supervisor.start();
    for (const delayMs of [1000, 2000, 4000, 8000]) {
      await settle();
      processes.at(-1)!.exit();
      const { length } = processes;
      await settle(delayMs - 1);
      expect(processes).toHaveLength(length);
      await settle(1);
      expect(processes).toHaveLength(length + 1);
    }
    processes.at(-1)!.exit();
    expect(supervisor.status()).toEqual({
      state: 'crashed',
      error: '短时间内多次退出，已停止自动重启',
    });
    await settle(600_000);
    await expect(supervisor.request('devices.list')).rejects.toThrow('helper 多次崩溃，请重启');
    expect(processes).toHaveLength(5);

    await supervisor.restart();
    await settle();
    expect(told.slice(-2)).toEqual(['starting', 'started']);
  });

  it('comes back at once when somebody needs it', async () => {
    const { supervisor, processes } = setUp();
    await supervisor.request('devices.list');
    processes[0]!.exit();
    expect(supervisor.status()).toEqual({ state: 'restarting' });
    await supervisor.request('devices.list');
    await settle(60_000);
    expect(processes).toHaveLength(2);
  });

  it('is not tried again when it never worked here, unless the user wants it', async () => {
    const { supervisor, processes, told } = setUp({ 'helper.init': never }, { probe: true });
    supervisor.start();
    await settle();
    processes[0]!.exit();
    expect(told).toEqual(['starting', 'unavailable']);
    await expect(supervisor.request('devices.list')).rejects.toThrow('helper 没有在运行');
    expect(processes).toHaveLength(1);
    await supervisor.restart();
    expect(processes).toHaveLength(2);
  });
});

it('looks again for a program that was missing', async () => {
  const spawn = vi.fn<() => null>(() => null);
  const { supervisor, told } = setUp({}, { spawn });
  supervisor.start();
  await expect(supervisor.request('devices.list')).rejects.toThrow('HELPER_UNAVAILABLE');
  expect([spawn.mock.calls.length, told]).toEqual([2, ['unavailable', 'unavailable']]);
});

it('kills a program that neither starts nor ends', async () => {
  const { supervisor, processes } = setUp({ 'helper.init': never });
  supervisor.start();
  await settle(120_000);
  expect(processes[0]!.signals).toEqual(['SIGTERM']);
  await settle(5000);
  expect(processes[0]!.signals).toEqual(['SIGTERM', 'SIGKILL']);
});

it('ends a program that has stopped answering, and starts it again', async () => {
  let isHung = false;
  const { supervisor, processes, told } = setUp({
    'helper.ping': () => (isHung ? never() : Promise.reject(new Error('busy'))),
  });
  await supervisor.request('devices.list');
  await settle(600_000);
  expect(processes[0]!.signals).toEqual([]);

  isHung = true;
  await settle(60_000);
  expect(processes[0]!.signals).toEqual(['SIGTERM', 'SIGKILL']);
  isHung = false;
  processes[0]!.exit(null, 'SIGKILL');
  await settle(600_000);
  expect(told).toEqual(['starting', 'started', 'restarting', 'starting', 'started']);
});

it('hands events on in batches, and the last ones before the requests fail', async () => {
  const { supervisor, processes, batches } = setUp({ 'devices.list': never });
  const order: string[] = [];
  const request = supervisor.request('devices.list').catch(() => order.push('failed'));
  await settle();
  const [process] = processes;
  for (let index = 0; index < 500; index += 1) process!.say({ event: 'x', data: index });
  await settle(49);
  expect(batches).toEqual([]);
  await settle(1);
  expect(batches.map(({ length }) => length)).toEqual([500]);

  process!.say({ event: 'big', data: 'x'.repeat(65_536) });
  expect(batches.map(({ length }) => length)).toEqual([500, 1]);

  process!.say({ event: 'last' });
  process!.exit();
  order.push(`events ${JSON.stringify(batches.at(-1))}`);
  await request;
  expect(order).toEqual(['events [{"type":"last","data":null}]', 'failed']);
});

describe('the user’s token', () => {
  it('is renewed before it expires, and taken back at the sign-out', async () => {
    const { supervisor, processes, token, methods } = setUp();
    token.mockImplementation(async () => tokenOf('u1', 'a', 60_000));
    await supervisor.request('devices.list');
    token.mockImplementation(async () => tokenOf('u1', 'b'));
    await settle(29_999);
    expect(methods().filter((method) => method === 'auth.set')).toHaveLength(1);
    await settle(1);
    expect(processes[0]!.requests.at(-1)).toContain('"access_token":"u1-b"');

    token.mockResolvedValue(null);
    supervisor.authChanged();
    supervisor.authChanged();
    await settle();
    expect(methods().filter((method) => method === 'auth.clear')).toHaveLength(1);
  });

  it('is replaced when the program can’t use it, which brings its connection back', async () => {
    const { supervisor, processes, token, methods } = setUp();
    await supervisor.request('devices.list');
    let name = 'a';
    token.mockClear().mockImplementation(async (isForced) => {
      if (isForced) name += '+';
      return tokenOf('u1', name);
    });
    // As several requests at a time find out.
    for (let index = 0; index < 3; index += 1) processes[0]!.say({ event: 'auth.required' });
    await settle();
    expect(token.mock.calls.filter(([isForced]) => isForced)).toHaveLength(1);
    expect(processes[0]!.requests.find((request) => request.includes('u1-a+'))).toBeDefined();
    expect(methods().at(-1)).toBe('local_exec.reconnect');
  });

  it('never passes for a sign-out while it can’t be had', async () => {
    const { supervisor, token, methods, log } = setUp();
    await supervisor.request('devices.list');
    token.mockRejectedValue(new Error('offline'));
    supervisor.authChanged();
    await settle(5000 + 15_000 + 30_000 + 60_000);
    expect(log.filter((line) => line.startsWith('[helper] 取令牌失败'))).toHaveLength(5);
    expect(methods()).not.toContain('auth.clear');

    token.mockImplementation(async () => tokenOf('u1', 'b'));
    await settle(60_000);
    expect(methods().slice(-2)).toEqual(['auth.set', 'local_exec.reconnect']);
  });
});

describe('registering this computer', () => {
  it('is refreshed only when app, device or user have changed', async () => {
    const { supervisor, processes, memory, token } = setUp();
    const registered = () => {
      const all = processes.flatMap(({ requests }) => requests);
      return all
        .filter((request) => request.startsWith('devices.register'))
        .map((r) => r.slice(17));
    };
    await supervisor.request('devices.list');
    expect(memory.key).toBe('desktop/1.0.0|d1|u1');
    processes[0]!.exit();
    await supervisor.request('devices.list');
    token.mockImplementation(async () => tokenOf('u2'));
    supervisor.authChanged();
    await settle();
    expect(registered()).toEqual(['{"refresh":true}', '{"refresh":false}', '{"refresh":true}']);
    expect(memory.key).toBe('desktop/1.0.0|d1|u2');
  });

  it('is tried five times, and once when the service has decided', async () => {
    const register = vi.fn<() => never>(() => {
      throw { code: 'UNAVAILABLE' };
    });
    const { supervisor, memory } = setUp({ 'devices.register': register });
    await supervisor.request('devices.list');
    await settle(600_000);
    expect([register.mock.calls.length, memory.key]).toEqual([5, undefined]);

    const refuse = vi.fn<() => never>(() => {
      throw { code: 'CONFLICT' };
    });
    await setUp({ 'devices.register': refuse }).supervisor.request('devices.list');
    await settle(600_000);
    expect(refuse).toHaveBeenCalledTimes(1);
  });
});

it('has the program connect anew after a rest, at most once a minute', async () => {
  const { supervisor, methods } = setUp({ 'local_exec.reconnect': () => ({ kicked: 2 }) });
  supervisor.reconnectExec('resume');
  await supervisor.request('devices.list');
  supervisor.reconnectExec('resume');
  supervisor.reconnectExec('unlock');
  await settle(59_999);
  supervisor.reconnectExec('unlock');
  expect(methods().filter((method) => method === 'local_exec.reconnect')).toHaveLength(1);
  await settle(1);
  supervisor.reconnectExec('unlock');
  expect(methods().filter((method) => method === 'local_exec.reconnect')).toHaveLength(2);
});

it('ends with the app, by force if need be', async () => {
  const { supervisor, processes, told } = setUp();
  await supervisor.request('devices.list');
  const [process] = processes;
  const stopping = supervisor.stop();
  expect(process!.requests.at(-1)).toBe('helper.shutdown {"mode":"now"}');
  await settle(5000);
  await settle(5000);
  expect(process!.signals).toEqual(['end', 'SIGTERM', 'SIGKILL']);
  process!.exit(null, 'SIGKILL');
  await stopping;
  expect(told.at(-1)).toBe('stopped');
  supervisor.start();
  await expect(supervisor.restart()).rejects.toThrow('HELPER_UNAVAILABLE: 应用正在退出');
  expect(processes).toHaveLength(1);
});
