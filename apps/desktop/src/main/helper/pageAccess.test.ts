import { chmod, mkdir, mkdtemp, readFile, realpath, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { createFakeShell } from '@qd/shell/testing/fakeShell.ts';
import type { FakeWindow } from '@qd/shell/testing/fakeWindow.ts';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { startHost } from '../host.ts';
// The host loads them when it is ready, which would take the first test too long.
import '../services.ts';

// What a page that was taken over can do, from its side of the bridge, with a real program behind it.

/** Writes down what reaches it. A start makes it want a sensitive place. */
const PROGRAM = `#!/usr/bin/env node
const { appendFileSync } = require('node:fs');
const policy = { exec_enabled: true, exec_scope: 'project', permission_cap: 'auto' };
require('node:readline').createInterface({ input: process.stdin }).on('line', (line) => {
  const { id, method, params } = JSON.parse(line);
  const isOwn = /^(helper|auth|devices)[.]|^local_exec[.]policy$/.test(method);
  if (!isOwn) appendFileSync(__filename + '.log', method + ' ' + JSON.stringify(params) + '\\n');
  const say = (value) => console.log(JSON.stringify(value));
  if (method === 'local_exec.start') {
    say({ event: 'local_exec.confirm', data: { id: 'c1', session_id: 's1', path: '~/.ssh/id_rsa' } });
  }
  say({ id, result: method === 'local_exec.policy' ? policy : {} });
}).on('close', () => process.exit());
`;

let root: string;
let window: FakeWindow;
let shell: ReturnType<typeof createFakeShell>;
const program = () => path.join(root, 'cloud-helper');
const request = (method: string, params?: object) =>
  window.page.invoke('helper:request', { method, params });
/** What the program got beyond the host's own requests. */
const received = () => readFile(`${program()}.log`, 'utf8').catch(() => '');
const question = () => vi.waitUntil(() => window.questions[0]);

beforeEach(async () => {
  root = await realpath(await mkdtemp(path.join(tmpdir(), 'qd-access-')));
  await mkdir(path.join(root, 'home'));
  await writeFile(program(), PROGRAM);
  await chmod(program(), 0o755);
  vi.stubEnv('QD_HELPER_BIN', program());
  vi.spyOn(console, 'error').mockReturnValue();

  const site = { apiBase: 'https://s.test', gatewayBase: '', consoleBase: '', updateBase: '' };
  shell = createFakeShell({
    languages: ['zh-CN'],
    paths: { userData: path.join(root, 'data'), home: path.join(root, 'home') },
    fetch: async () => Response.json({ title: 'Task', name: 'Site', harness: 'codex' }),
  });
  startHost({
    shell,
    distDir: '/app/dist',
    sites: { primary: { ...site, id: 'primary' }, fallback: null },
    process: {
      argv: ['app'],
      arch: 'x64',
      env: { QD_FIDELITY_URL: 'https://page.test/', QD_FIDELITY_TOKEN: 'token' },
      on: vi.fn(),
      platform: 'linux',
    },
  });
  await vi.waitFor(() => expect(shell.windows).toHaveLength(1));
  window = shell.windows[0]!;
  await Promise.resolve();
  window.page.finishLoad();
  window.show();
});

afterEach(async () => {
  shell.app.quit();
  // The program is asked to end, and does.
  await vi.waitUntil(() => shell.app.exitCode !== null);
  await rm(root, { recursive: true, maxRetries: 9 });
});

describe('a page that was taken over', () => {
  it('runs no command', async () => {
    for (const method of ['exec', 'helper.init', 'auth.set', 'local_exec.add_dir', '__proto__']) {
      await expect(request(method, {})).rejects.toThrow(`方法不在白名单：${method}`);
    }
    const start = request('local_run.start', { session_id: 's1' });
    const refused = expect(start).rejects.toThrow('CANCELLED: 已取消');
    const box = await question();
    expect(box).toMatchObject({
      message: '在这台电脑上运行「Task」？',
      buttons: ['在本机运行', '取消'],
      defaultButton: 1,
      cancelButton: 1,
    });
    box.press(1);
    await refused;
    expect(await received()).toBe('');
  });

  it('reads no file that the user never showed', async () => {
    const message = {
      clientMsgId: 'm1',
      session_id: 's1',
      attachments: [{ kind: 'local_file', ref: program() }],
    };
    await expect(request('local_run.send', { session_id: 's1', message })).rejects.toThrow(
      '附件不在已授权的文件夹内',
    );
    const folder = { project_id: 'p1', path: root };
    await expect(request('sync.authorize_folder', folder)).rejects.toThrow('选择框');
    await expect(request('local_exec.set_workdir', folder)).rejects.toThrow('选择框');
    const answer = { id: 'c1', allow: true };
    await expect(request('local_exec.confirm_answer', answer)).rejects.toThrow('已过期或不存在');
    expect(await received()).toBe('');

    // The box names what the program wants, and the answer goes on with the user's press alone.
    await request('local_exec.start', { session_id: 's1' });
    await vi.waitFor(() => {
      expect(window.page.sent.map(({ channel }) => channel)).toContain('helper:events');
    });
    const allowed = request('local_exec.confirm_answer', answer);
    const box = await question();
    expect([box.kind, box.detail]).toEqual([
      'warning',
      expect.stringMatching(/^~\/\.ssh\/id_rsa\n/),
    ]);
    expect(await received()).toBe('local_exec.start {"session_id":"s1"}\n');
    box.press(0);
    await allowed;
    expect(await received()).toContain('local_exec.confirm_answer {"id":"c1","allow":true}');
  });

  it('chooses no address for an upload', async () => {
    const create = { session_id: 's1', size: 1 };
    const elsewhere = { upload_url: 'https://other.test/' };
    const calls: [string, object][] = [
      ['files:upload', { id: 'u1', path: program(), create, ...elsewhere }],
      ['files:upload', { id: 'u1', path: program(), create: { ...create, ...elsewhere } }],
      ['import:uploadLocal', { token: 't1', ...elsewhere }],
    ];
    for (const [channel, arg] of calls) {
      await expect(window.page.invoke(channel, arg)).rejects.toThrow('多余的字段 upload_url');
    }
  });

  it('widens no policy', async () => {
    const change = { exec_scope: 'global', permission_cap: 'full' };
    const widened = request('local_exec.policy_set', change);
    const refused = expect(widened).rejects.toThrow('CANCELLED');
    const box = await question();
    expect(box.message).toBe('放宽这台电脑的执行授权？');
    box.press(1);
    await refused;
    expect(await received()).toBe('');

    await request('local_exec.policy_set', { permission_cap: 'default' });
    expect(await received()).toBe('local_exec.policy_set {"permission_cap":"default"}\n');
  });
});
