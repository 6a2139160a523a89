/*
 * Decides what a machine's policy means and which changes to it are acceptable, without sending or
 * storing anything. One function fills the gaps of a stored policy for display, another lays the
 * program's answer over what was asked for, and two checks explain why a folder or variable can't
 * be added. The checks return undefined when there is no objection.
 */
import type { Machine, MachinePolicy } from '@qd/contracts/machine.ts';
import { isRecord } from '@qd/core/json.ts';
import { isPlainSecret } from '@qd/core/redact.ts';
import type { TextPair } from '@qd/core/text.ts';

const texts = {
  rootInvalid: { zh: '请输入完整目录路径。', en: 'Enter a full folder path.' },
  rootKnown: { zh: '这个目录已经添加。', en: 'This folder is already included.' },
  envInvalid: { zh: '填写有效的变量名和值。', en: 'Enter a valid variable name and value.' },
  envKnown: {
    zh: '变量已存在，请先移除再添加。',
    en: 'This variable exists. Remove it before adding it again.',
  },
  envSecret: {
    zh: '不要保存密钥明文，请使用 ${VAR} 引用。',
    en: 'Use a ${VAR} reference instead of a plaintext secret.',
  },
} satisfies Record<string, TextPair>;

/** A policy with every field that the settings show. */
export type FullPolicy = MachinePolicy &
  Required<Omit<MachinePolicy, 'machine_id' | 'updated_at' | 'permission_cap'>> & {
    permission_cap: NonNullable<MachinePolicy['permission_cap']>;
  };

/** What holds where the policy says nothing. */
export function policyView(machine: Machine, policy: MachinePolicy = {}): FullPolicy {
  // The spread comes first so that the defaults below replace missing fields. Using ?? keeps a
  // stored false or an empty list. For execution the policy outranks the machine, and the machine
  // its kind: with neither set, a server is on and a desktop off.
  return {
    ...policy,
    exec_enabled: policy.exec_enabled ?? machine.exec_enabled ?? machine.kind !== 'desktop',
    exec_scope: policy.exec_scope ?? 'global',
    exec_roots: policy.exec_roots ?? [],
    sensitive_paths_mode: policy.sensitive_paths_mode ?? 'confirm',
    permission_cap: policy.permission_cap ?? 'full',
    secret_allowlist_mode: policy.secret_allowlist_mode ?? 'all',
    secret_allowlist: policy.secret_allowlist ?? [],
    env_overrides: policy.env_overrides ?? {},
  };
}

const oneOf =
  (...values: readonly unknown[]) =>
  (value: unknown) =>
    values.includes(value);
const isText = (value: unknown) => typeof value === 'string';
const isTextList = (value: unknown) => Array.isArray(value) && value.every(isText);

/**
 * Works as an allowlist too: an answer's field without a test here, such as machine_id, is not
 * taken over.
 */
const isSound: Readonly<Record<string, (value: unknown) => boolean>> = {
  exec_enabled: (value) => typeof value === 'boolean',
  exec_scope: oneOf('global', 'project', 'custom'),
  exec_roots: isTextList,
  sensitive_paths_mode: oneOf('confirm', 'deny', 'allow'),
  permission_cap: oneOf('full', 'auto', 'default', null),
  secret_allowlist_mode: oneOf('all', 'list'),
  secret_allowlist: isTextList,
  // An empty array would pass the check of its values, so arrays are ruled out by name.
  env_overrides: (value) =>
    isRecord(value) && !Array.isArray(value) && Object.values(value).every(isText),
  updated_at: isText,
};

/** The policy after a change: what the program says of it, else what was asked for. */
export function mergePolicyAnswer(expected: MachinePolicy, answer: unknown): MachinePolicy {
  if (!isRecord(answer)) return expected;
  const sound = Object.entries(isSound).filter(
    ([name, test]) => Object.hasOwn(answer, name) && test(answer[name]),
  );
  // Fields are replaced whole: a sound list from the answer takes the place of the expected list
  // and isn't joined to it.
  return { ...expected, ...Object.fromEntries(sound.map(([name]) => [name, answer[name]])) };
}

/** Why a folder can't be added to those that tools may use. */
export function rootProblem(path: string, roots: readonly string[]): TextPair | undefined {
  // "~/a" and "/a" pass; "a" and a bare "~" don't.
  if (!/^(?:~\/|\/)/.test(path)) return texts.rootInvalid;
  return roots.includes(path) ? texts.rootKnown : undefined;
}

const SECRET_VALUE = /^(?:sk-|ghp_|npm_|AKIA)/i;

/** Why a variable can't be added. Secrets have a place of their own, to which values refer. */
export function envProblem(
  variable: { name: string; value: string },
  known: Readonly<Record<string, string>>,
): TextPair | undefined {
  const { name, value } = variable;
  if (!/^[A-Za-z_][A-Za-z0-9_]*$/.test(name) || !value) return texts.envInvalid;
  // Looks at own keys only, so a variable may be called "constructor".
  if (Object.hasOwn(known, name)) return texts.envKnown;
  // The prefixes catch a pasted key under any name; isPlainSecret also gets the name to judge by.
  return SECRET_VALUE.test(value) || isPlainSecret(variable) ? texts.envSecret : undefined;
}
