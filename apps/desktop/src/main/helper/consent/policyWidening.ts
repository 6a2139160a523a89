/*
 * Compares a policy change with the present policy and returns a piece of text for whatever it
 * allows beyond it. The settings are checked one after another, independently, and one that the
 * change leaves out adds nothing, so an empty result means there is nothing to ask about. Modes
 * with an order are compared by rank, lists and variables by what is new in them.
 */
import { deepEqual } from '@qd/core/deepEqual.ts';
import { isRecord } from '@qd/core/json.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import type { TextPair } from '@qd/core/text.ts';
import { tr } from '../../i18n.ts';
import {
  entriesOf,
  envText,
  kv,
  label,
  listOf,
  pathLines,
  type Policy,
  policyTexts,
  scopeTexts,
  sensitiveTexts,
} from './policyTexts.ts';

type Ranks = Readonly<Record<string, number>>;

// The higher, the wider.
const SENSITIVE_RANK: Ranks = { deny: 0, confirm: 1, allow: 2 };
const CAP_RANK: Ranks = { default: 0, auto: 1, full: 2 };

const capTexts: Readonly<Record<string, TextPair>> = {
  default: { zh: '请求批准', en: 'Ask for approval' },
  auto: { zh: '替我批准', en: 'Approve for me' },
  full: { zh: '不设上限', en: 'No limit' },
};

const texts = {
  everything: {
    zh: '整台电脑（主目录和根目录 /，可以读写你有权限的所有文件）',
    en: 'Entire computer (your home folder and the root folder /; can read and write every file you have access to)',
  },
  addedFolders: { zh: '新增目录：', en: 'Added folders:' },
  sensitive: { zh: '敏感位置', en: 'Sensitive locations' },
  allSecrets: { zh: '全部工作区密钥', en: 'All workspace secrets' },
  addedSecrets: { zh: '新增 {count} 个', en: '{count} added' },
  variables: { zh: '环境变量', en: 'Environment variables' },
} satisfies Record<string, TextPair>;

/**
 * What a change allows beyond the present policy, a line for each. Null: the present policy isn't
 * known, and all that the change sets counts.
 */
export function policyWidening(current: Policy | null, change: Policy): string[] {
  const now = current ?? {};
  const lines: string[] = [];

  const { exec_scope: scope, sensitive_paths_mode: sensitive, permission_cap: cap } = change;
  // Either of the two narrower scopes can hold folders that the other leaves out.
  if (scope && scope !== now.exec_scope && now.exec_scope !== 'global') {
    lines.push(
      kv(policyTexts.scope, scope === 'global' ? tr(texts.everything) : label(scopeTexts, scope)),
    );
  }
  // A removed folder adds nothing: going from [a, b] to [b, c] lists c.
  const folders = added(change.exec_roots, now.exec_roots);
  if (folders.length > 0) lines.push(`${tr(texts.addedFolders)}\n${pathLines(folders)}`);
  if (isWider(SENSITIVE_RANK, sensitive, now.sensitive_paths_mode)) {
    lines.push(kv(texts.sensitive, label(sensitiveTexts, sensitive)));
  }
  // A policy without a limit has none to widen.
  if (isWider(CAP_RANK, cap, now.permission_cap ?? (current ? 'full' : null))) {
    lines.push(kv(policyTexts.permissionCap, label(capTexts, cap)));
  }
  if (change.secret_allowlist_mode === 'all' && now.secret_allowlist_mode !== 'all') {
    lines.push(kv(policyTexts.secrets, tr(texts.allSecrets)));
  }
  // Going from [A] to [A, B, C] reads “2 added”.
  const { length: count } = added(change.secret_allowlist, now.secret_allowlist);
  if (count > 0) lines.push(kv(policyTexts.secrets, tr(texts.addedSecrets, { count })));

  const known = isRecord(now.env_overrides) ? now.env_overrides : {};
  // A variable counts when it is new or its value differs; a dropped one doesn't. `hasOwn` keeps a
  // name such as “toString” from being found on the prototype.
  const variables = entriesOf(change.env_overrides).filter(
    ([name, value]) => !Object.hasOwn(known, name) || !deepEqual(known[name], value),
  );
  if (variables.length > 0) lines.push(kv(texts.variables, envText(variables)));
  return lines;
}

/**
 * A next value outside the table ranks as 2, the widest, and a present one outside it as -1. So
 * `confirm` against nothing is 1 > -1 and counts as wider, while `confirm` against `allow` is 1 >
 * 2 and doesn't. An empty next value means no change.
 */
function isWider(ranks: Ranks, next: unknown, now: unknown): boolean {
  return Boolean(next) && (lookUp(ranks, next) ?? 2) > (lookUp(ranks, now) ?? -1);
}

/**
 * Either side counts as empty when it isn't a list, so with no known list whatever `next` holds is
 * new.
 */
function added(next: unknown, now: unknown): unknown[] {
  const known = new Set(listOf(now));
  return listOf(next).filter((item) => !known.has(item));
}
