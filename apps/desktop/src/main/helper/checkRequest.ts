import { isRecord } from '@qd/core/json.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import type { CheckHelperRequest, HelperParams } from '../localServices.ts';
import { bool, fieldsOk, isText, isWhole, list, oneOf, rule, type Rule } from '../ipc/rules.ts';
import { isAbsolutePath } from '../ipc/validate.ts';
import { HARNESS_LABEL, PERMISSION_LABEL } from './labels.ts';

type Fields = Readonly<Record<string, Rule>>;

const MAX_MESSAGE_JSON = 1024 * 1024;
const VARIABLE_NAME = /^[A-Za-z_][A-Za-z0-9_]*$/;

const ID = str(128);
const HARNESS = oneOf(...Object.keys(HARNESS_LABEL));
const PERMISSION = oneOf(...Object.keys(PERMISSION_LABEL));
const ABS_PATH = rule((value) => isAbsolutePath(value) && isOneLine(value), '应为绝对路径');
const FOLDER_ORIGIN = opt(oneOf('local_run', 'handoff', 'attach_cloud', 'settings'));

const ITEM_KEYS = eachOf(500, '应为不超过 500 项的清单项列表', {
  family: str(64),
  kind: oneOf('skill', 'plugin', 'mcp'),
  scope: str(64),
  name: str(512),
});

const ATTACHMENTS = eachOf(50, '应为不超过 50 项的附件列表', {
  kind: str(64),
  ref: str(4096),
  name: optStr(1024),
  size: opt(rule((value) => isWhole(value, 0, Number.MAX_SAFE_INTEGER), '应为非负整数')),
  content_type: optStr(256),
  derived_from: optStr(4096),
  annotations: opt(list(50, isRecord, '应为不超过 50 项的对象列表')),
});

const MESSAGE_FIELDS: Fields = {
  clientMsgId: ID,
  session_id: ID,
  text: optStr(200_000),
  attachments: opt(ATTACHMENTS),
  control_epoch: opt(rule(Number.isInteger, '应为整数')),
  model: optStr(256),
  reasoning_effort: optStr(64),
};

const CLIENT_MESSAGE: Rule = (value) =>
  fieldsOk(value, MESSAGE_FIELDS) ??
  (JSON.stringify(value).length <= MAX_MESSAGE_JSON ? null : '消息太大');

const POLICY_FIELDS: Fields = {
  exec_enabled: opt(bool),
  exec_scope: opt(oneOf('global', 'project', 'custom')),
  exec_roots: opt(list(64, isExecRoot, '应为不超过 64 项的绝对路径列表')),
  sensitive_paths_mode: opt(oneOf('confirm', 'deny', 'allow')),
  permission_cap: opt(oneOf('full', 'auto', 'default')),
  secret_allowlist_mode: opt(oneOf('all', 'list')),
  secret_allowlist: opt(strList(200, 128)),
  env_overrides: opt(
    dictionary(
      256,
      (value) => isText(value, 0, 4096) && Buffer.byteLength(value) <= 4096,
      '应为不超过 64 项的变量名到字符串值的对象',
    ),
  ),
};

const SECRET_BINDINGS = dictionary(
  128,
  (value) => isText(value, 1, 128),
  '应为不超过 64 项的变量名到密钥名的对象',
);

const NO_FIELDS: Fields = {};
const SESSION: Fields = { session_id: ID };

/** What a page may ask of the local execution program. All else is the host's alone. */
const HELPER_METHODS: Readonly<Record<string, Fields>> = {
  'helper.ping': NO_FIELDS,
  'harness.detect': NO_FIELDS,
  'harness.set_default': { kind: HARNESS },
  'harness.running': NO_FIELDS,
  'harness.models': { kind: HARNESS, refresh: opt(bool) },
  'local_run.start': {
    session_id: ID,
    initial_message: opt(CLIENT_MESSAGE),
    model: optStr(256),
    harness: opt(HARNESS),
  },
  'local_run.send': { session_id: ID, message: CLIENT_MESSAGE },
  'local_run.answer_approval': {
    session_id: ID,
    approval_id: ID,
    decision: oneOf('allow', 'deny', 'answer'),
    answer: optStr(20_000),
    remember: opt(bool),
  },
  'local_run.stop': SESSION,
  'local_run.status': NO_FIELDS,
  'handoff.start': {
    session_id: ID,
    to_side: oneOf('local', 'cloud'),
    local_permission_mode: opt(PERMISSION),
  },
  'handoff.status': NO_FIELDS,
  'local_exec.prepare': SESSION,
  'local_exec.start': SESSION,
  'local_exec.cancel': { session_id: ID, request_id: optStr(128), kill_background: opt(bool) },
  'local_exec.revoke': SESSION,
  'local_exec.status': NO_FIELDS,
  'local_exec.reconnect': { session_id: opt(ID) },
  'local_exec.confirm_answer': { id: ID, allow: bool },
  'local_exec.policy': NO_FIELDS,
  'local_exec.policy_set': POLICY_FIELDS,
  'local_exec.set_workdir': { project_id: ID, path: ABS_PATH },
  'inventory.sync_set': { enabled: bool },
  'inventory.scan_results': { rescan: opt(bool) },
  'inventory.sync_selected': { add: opt(ITEM_KEYS), remove: opt(ITEM_KEYS) },
  'inventory.promote': {
    item_id: ID,
    acknowledge_hooks: opt(bool),
    secret_bindings: opt(SECRET_BINDINGS),
  },
  'inventory.item_set_enabled': { item_id: ID, enabled: bool },
  'devices.register': { refresh: opt(bool) },
  'devices.local': NO_FIELDS,
  'devices.list': NO_FIELDS,
  'devices.revoke': { device_id: ID },
  'session_import.list': { source: opt(oneOf('claude_code', 'codex')) },
  'sync.status': NO_FIELDS,
  'sync.live_status': NO_FIELDS,
  'sync.live_refresh': NO_FIELDS,
  'sync.pause': { sync_folder_id: ID, paused: bool },
  'sync.set_excludes': { sync_folder_id: ID, excludes: strList(200, 256) },
  'sync.list_conflicts': {
    sync_folder_id: ID,
    status: opt(oneOf('open', 'resolving', 'resolved')),
  },
  'sync.unauthorize': { sync_folder_id: ID },
  'sync.authorize_folder': { project_id: ID, path: ABS_PATH, origin: FOLDER_ORIGIN },
  'sync.resolve_conflict': {
    conflict_id: ID,
    choice: oneOf('keep_local', 'keep_cloud', 'keep_both', 'ai_merge'),
  },
  'sync.conflict_diff': { conflict_id: ID },
};

export const checkHelperRequest: CheckHelperRequest = (method, params) => {
  const fields = lookUp(HELPER_METHODS, method);
  if (!fields) return { ok: false, error: `方法不在白名单：${method}` };

  const given = params ?? {};
  if (!isRecord(given)) return { ok: false, error: 'params 应为对象' };
  const error = fieldsOk(given, fields);
  if (error !== null) return { ok: false, error };

  const names = Object.keys(fields).filter((name) => (given[name] ?? null) !== null);
  const kept: HelperParams = Object.fromEntries(names.map((name) => [name, given[name]]));
  return { ok: true, params: names.length > 0 ? kept : undefined };
};

function str(maxLength: number): Rule {
  return rule((value) => isText(value, 1, maxLength), `应为 1～${maxLength} 字的字符串`);
}

/** Null counts as absent. */
function opt(test: Rule): Rule {
  return (value) => (value === undefined || value === null ? null : test(value));
}

function optStr(maxLength: number): Rule {
  return opt(rule((value) => isText(value, 0, maxLength), `应为不超过 ${maxLength} 字的字符串`));
}

function strList(maxItems: number, maxLength: number): Rule {
  return list(
    maxItems,
    (item) => isText(item, 0, maxLength) && isOneLine(item),
    `应为不超过 ${maxItems} 项的字符串列表`,
  );
}

/** A list of records, which tells of the first bad one what is wrong with it. */
function eachOf(maxItems: number, message: string, fields: Fields): Rule {
  return (value) => {
    if (!Array.isArray(value) || value.length > maxItems) return message;
    for (const item of value) {
      const problem = fieldsOk(item, fields);
      if (problem !== null) return problem;
    }
    return null;
  };
}

/** Up to 64 entries, named as environment variables are. */
function dictionary(
  maxName: number,
  acceptsValue: (value: unknown) => boolean,
  message: string,
): Rule {
  return rule((value) => {
    if (!isRecord(value)) return false;
    const entries = Object.entries(value);
    const accepts = ([name, item]: [string, unknown]): boolean =>
      name.length <= maxName && VARIABLE_NAME.test(name) && acceptsValue(item) && isOneLine(item);
    return entries.length <= 64 && entries.every(accepts);
  }, message);
}

function isExecRoot(value: unknown): boolean {
  const isFromHome = isText(value, 2, 4096) && value.startsWith('~/');
  return (isFromHome || isAbsolutePath(value)) && isOneLine(value);
}

function isOneLine(value: unknown): boolean {
  return !/[\0\r\n]/.test(String(value));
}
