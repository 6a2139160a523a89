import type { TextPair } from '@qd/core/text.ts';
import type { ConsentDialog } from '../../window/confirm.ts';
import { tr } from '../../i18n.ts';
import { displayPath } from '../display.ts';
import { PERMISSION_LABEL } from '../labels.ts';
import { joinLines } from './consent.ts';
import {
  entriesOf,
  envText,
  kv,
  label,
  listOf,
  pathLines,
  type Policy,
  policyTexts,
  sensitiveTexts,
} from './policyTexts.ts';

/** What a policy says that says nothing. */
const POLICY_DEFAULTS: Policy = {
  exec_scope: 'global',
  exec_roots: [],
  sensitive_paths_mode: 'confirm',
  permission_cap: null,
  secret_allowlist_mode: 'all',
  secret_allowlist: [],
  env_overrides: {},
};

const texts = {
  everything: {
    zh: '访问范围：整台电脑。Agent 可以执行任何命令、读写你有权限的所有文件：',
    en: 'Access scope: Entire computer. The Agent can run any command and read and write every file you have access to:',
  },
  home: { zh: '{path}（主目录）', en: '{path} (home folder)' },
  unknownHome: { zh: '主目录', en: 'home folder' },
  root: { zh: '/（根目录）', en: '/ (root folder)' },
  selected: { zh: '指定目录：', en: 'Selected folders:' },
  noneSelected: {
    zh: '指定目录（还没有添加目录）',
    en: 'Selected folders (no folders added yet)',
  },
  projects: {
    zh: '仅项目目录（每个项目在这台电脑上的文件夹）',
    en: 'Project folders (each project’s folder on this computer)',
  },
  beyondScope: {
    zh: '执行的命令以你的账户权限运行，可能访问上面范围以外的文件。',
    en: 'Commands run with your account’s permissions and may reach files outside this scope.',
  },
  sensitive: {
    zh: '敏感位置（SSH、钥匙串、系统配置等）',
    en: 'Sensitive locations (SSH, keychains, system settings, etc.)',
  },
  noLimit: {
    zh: '不设上限（任务可以用完全访问，不经询问执行任何命令）',
    en: 'No limit (tasks can use Full access and run any command without asking)',
  },
  autoLimit: {
    zh: '替我批准（常规操作自动批准，不能用完全访问）',
    en: 'Approve for me (routine actions are approved automatically; Full access isn’t allowed)',
  },
  selectedSecrets: { zh: '只下发选中的 {count} 个', en: 'Only the {count} selected' },
  noSecrets: { zh: '不下发', en: 'None' },
  allSecrets: {
    zh: '全部工作区密钥（这台电脑上的任务都能拿到）',
    en: 'All workspace secrets (available to every task on this computer)',
  },
  variables: { zh: '环境变量覆盖', en: 'Environment variable overrides' },
  unknownPolicy: {
    zh: '（没取到这台电脑当前的设置，以上按缺省值写）',
    en: '(Couldn’t read this computer’s current settings; defaults are shown above.)',
  },
  enableAll: {
    zh: '允许云端 Agent 使用整台电脑？',
    en: 'Allow the cloud Agent to use your entire computer?',
  },
  enable: {
    zh: '允许云端 Agent 在这台电脑上执行？',
    en: 'Allow the cloud Agent to run on this computer?',
  },
  lasting: {
    zh: '开启后对之后所有在这台电脑上执行的任务长期有效，不再逐个任务确认；可在设置 · 机器里关闭。',
    en: 'Once on, this applies to every future task that runs on this computer, without asking per task. You can turn it off in Settings · Machines.',
  },
  enableAllAction: { zh: '允许整台电脑', en: 'Allow entire computer' },
  enableAction: { zh: '允许执行', en: 'Allow to run' },
} satisfies Record<string, TextPair>;

/** Tells all that holds from then on, since no task asks again. `current` null: not known. */
export function enableExecDialog(
  current: Policy | null,
  change: Policy,
  home: string,
): ConsentDialog {
  const policy = { ...POLICY_DEFAULTS, ...current, ...change };
  const isGlobal = policy.exec_scope === 'global' || typeof policy.exec_scope !== 'string';
  const variables = entriesOf(policy.env_overrides);
  const sensitive =
    typeof policy.sensitive_paths_mode === 'string' ? policy.sensitive_paths_mode : 'confirm';
  return {
    message: tr(isGlobal ? texts.enableAll : texts.enable),
    detail: joinLines(
      ...(isGlobal ? globalLines(home) : [scopeLine(policy), tr(texts.beyondScope)]),
      kv(texts.sensitive, label(sensitiveTexts, sensitive)),
      kv(policyTexts.permissionCap, capText(policy.permission_cap)),
      kv(policyTexts.secrets, secretsText(policy)),
      variables.length > 0 && kv(texts.variables, envText(variables)),
      !current && tr(texts.unknownPolicy),
      '',
      tr(texts.lasting),
    ),
    action: tr(isGlobal ? texts.enableAllAction : texts.enableAction),
    warning: true,
  };
}

function globalLines(home: string): string[] {
  const homeText = home ? tr(texts.home, { path: displayPath(home) }) : tr(texts.unknownHome);
  return [tr(texts.everything), `  ${homeText}`, `  ${tr(texts.root)}`];
}

function scopeLine({ exec_scope, exec_roots }: Policy): string {
  if (exec_scope !== 'custom') return kv(policyTexts.scope, tr(texts.projects));
  const roots = listOf(exec_roots);
  if (roots.length === 0) return kv(policyTexts.scope, tr(texts.noneSelected));
  return kv(policyTexts.scope, `${tr(texts.selected)}\n${pathLines(roots)}`);
}

function capText(cap: unknown): string {
  if ((cap ?? 'full') === 'full') return tr(texts.noLimit);
  return tr(cap === 'auto' ? texts.autoLimit : PERMISSION_LABEL.ask);
}

function secretsText({ secret_allowlist_mode, secret_allowlist }: Policy): string {
  if (secret_allowlist_mode !== 'list') return tr(texts.allSecrets);
  const { length: count } = listOf(secret_allowlist);
  return count > 0 ? tr(texts.selectedSecrets, { count }) : tr(texts.noSecrets);
}
