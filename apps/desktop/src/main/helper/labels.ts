import type { TextPair } from '@qd/core/text.ts';

/** The agents that can run on this computer, by harness. */
export const HARNESS_LABEL = {
  claude_code: 'Claude Code',
  codex: 'Codex',
  pi: 'Pi',
  opencode: 'OpenCode',
  hermes: 'Hermes',
  deepseek_dsh: 'DeepSeek',
};

/** What an agent may do on this computer without asking, by permission mode. */
export const PERMISSION_LABEL = {
  ask: {
    zh: '请求批准（执行命令、改文件前先问你）',
    en: 'Ask for approval (asks before running commands or editing files)',
  },
  auto: {
    zh: '替我批准（常规操作自动批准）',
    en: 'Approve for me (routine actions are approved automatically)',
  },
  full: {
    zh: '完全访问（不再询问，可执行任何命令）',
    en: 'Full access (never asks; can run any command)',
  },
} satisfies Record<string, TextPair>;
