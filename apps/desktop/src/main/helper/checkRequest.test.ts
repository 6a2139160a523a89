import { expect, it } from 'vitest';
import { checkHelperRequest } from './checkRequest.ts';

const message = { clientMsgId: 'm1', session_id: 's1', text: 'hello' };

it.each([
  ['auth.set', { access_token: 'x' }, '方法不在白名单：auth.set'],
  ['constructor', undefined, '方法不在白名单：constructor'],
  ['local_exec.status', [], 'params 应为对象'],
  ['local_exec.status', { session_id: null }, '多余的字段 session_id'],
  ['local_exec.start', null, 'session_id：应为 1～128 字的字符串'],
  ['local_exec.start', { session_id: '' }, 'session_id：应为 1～128 字的字符串'],
  ['local_exec.confirm_answer', { id: 'c1', allow: 'yes' }, 'allow：应为布尔值'],
  ['local_exec.set_workdir', { project_id: 'p', path: 'code' }, 'path：应为绝对路径'],
  ['local_exec.set_workdir', { project_id: 'p', path: '/a\n/b' }, 'path：应为绝对路径'],
  [
    'local_exec.policy_set',
    { exec_roots: ['/home', '../x'] },
    'exec_roots：应为不超过 64 项的绝对路径列表',
  ],
  [
    'local_exec.policy_set',
    { env_overrides: { A: '字'.repeat(1366) } },
    'env_overrides：应为不超过 64 项的变量名到字符串值的对象',
  ],
  [
    'local_exec.policy_set',
    { env_overrides: { 'A=1;B': 'x' } },
    'env_overrides：应为不超过 64 项的变量名到字符串值的对象',
  ],
  [
    'inventory.promote',
    { item_id: 'i', secret_bindings: { TOKEN: '' } },
    'secret_bindings：应为不超过 64 项的变量名到密钥名的对象',
  ],
  [
    'inventory.sync_selected',
    { add: [{ family: 'f', kind: 'virus', scope: 's', name: 'n' }] },
    'add：kind：应为 skill / plugin / mcp 之一',
  ],
  [
    'local_run.start',
    { session_id: 's1', initial_message: { ...message, attachments: [{ kind: '', ref: 'r' }] } },
    'initial_message：attachments：kind：应为 1～64 字的字符串',
  ],
  [
    'local_run.send',
    {
      session_id: 's1',
      message: {
        ...message,
        attachments: [{ kind: 'k', ref: 'r', annotations: [{ note: 'x'.repeat(2 ** 20) }] }],
      },
    },
    'message：消息太大',
  ],
])('refuses %s with %j', (method, params, error) => {
  expect(checkHelperRequest(method, params)).toEqual({ ok: false, error });
});

it('passes on what is allowed, without empty fields', () => {
  expect(checkHelperRequest('local_exec.status', null)).toEqual({ ok: true, params: undefined });
  const policy = { exec_roots: ['~/code', '/srv'], env_overrides: { A: '' }, exec_scope: 'custom' };
  expect(checkHelperRequest('local_exec.policy_set', { ...policy, exec_enabled: null })).toEqual({
    ok: true,
    params: policy,
  });
  const send = { session_id: 's1', message: { ...message, text: '', control_epoch: 3 } };
  expect(checkHelperRequest('local_run.send', send)).toEqual({ ok: true, params: send });
});
