import { lookUp } from '@qd/core/lookUp.ts';
import anthropic from '@lobehub/icons-static-svg/icons/anthropic.svg?raw';
import claudecode from '@lobehub/icons-static-svg/icons/claudecode.svg?raw';
import codex from '@lobehub/icons-static-svg/icons/codex.svg?raw';
import deepseek from '@lobehub/icons-static-svg/icons/deepseek.svg?raw';
import gemini from '@lobehub/icons-static-svg/icons/gemini.svg?raw';
import meta from '@lobehub/icons-static-svg/icons/meta.svg?raw';
import minimax from '@lobehub/icons-static-svg/icons/minimax.svg?raw';
import mistral from '@lobehub/icons-static-svg/icons/mistral.svg?raw';
import moonshot from '@lobehub/icons-static-svg/icons/moonshot.svg?raw';
import openai from '@lobehub/icons-static-svg/icons/openai.svg?raw';
import opencode from '@lobehub/icons-static-svg/icons/opencode.svg?raw';
import pi from '@lobehub/icons-static-svg/icons/pi.svg?raw';
import qwen from '@lobehub/icons-static-svg/icons/qwen.svg?raw';
import xai from '@lobehub/icons-static-svg/icons/xai.svg?raw';
import zhipu from '@lobehub/icons-static-svg/icons/zhipu.svg?raw';
import { logoOf, type Logo } from './logo.ts';

/** The agents that can run a task, by id. */
export const HARNESS_NAMES = {
  claude_code: 'Claude Code',
  codex: 'Codex',
  deepseek_dsh: 'DeepSeek',
  hermes: 'Hermes',
  opencode: 'OpenCode',
  pi: 'Pi',
} as const;

/** The id itself for an agent that this version doesn't know. */
export function harnessDisplayName(harness: string): string {
  return lookUp(HARNESS_NAMES, harness) ?? harness;
}

// Nobody makes out the portrait of Hermes at these sizes: it is shown by its first letter.
export const HARNESS_LOGOS: Readonly<Record<string, Logo>> = {
  claude_code: logoOf(claudecode),
  codex: logoOf(codex),
  deepseek_dsh: logoOf(deepseek),
  opencode: logoOf(opencode),
  pi: logoOf(pi),
};

/** The product's mark without its tile. */
const ownMark: Logo = {
  paths: [
    'M9.21 4.11H13.78a2.19 2.19 0 0 1 0 4.37H9.21a2.19 2.19 0 0 1 0-4.37z',
    'M5.28 9.81H19.61a2.19 2.19 0 0 1 0 4.37H5.28a2.19 2.19 0 0 1 0-4.37z',
    'M3.19 15.52H20.81a2.19 2.19 0 0 1 0 4.37H3.19a2.19 2.19 0 0 1 0-4.37z',
  ],
  evenOdd: false,
};

/** Whoever makes the models, by the id of the service's catalogue. */
export const VENDOR_LOGOS: Readonly<Record<string, Logo>> = {
  anthropic: logoOf(anthropic),
  deepseek: logoOf(deepseek),
  google: logoOf(gemini),
  meta: logoOf(meta),
  minimax: logoOf(minimax),
  mistral: logoOf(mistral),
  moonshot: logoOf(moonshot),
  openai: logoOf(openai),
  qwen: logoOf(qwen),
  tolvenar: ownMark,
  xai: logoOf(xai),
  zhipu: logoOf(zhipu),
};
