import { lookUp } from '@qd/core/lookUp.ts';

/** Whose models come with the plan, where it doesn’t say. */
export const PLUS_DEFAULT_VENDORS: readonly string[] = [
  'openai',
  'anthropic',
  'deepseek',
  'gemini',
  'zai',
];

/** Other names under which the service may know a vendor. */
const VENDOR_ALIASES: Readonly<Record<string, string>> = {
  google: 'gemini',
  xai: 'grok',
  glm: 'zai',
  zhipu: 'zai',
  'z-ai': 'zai',
  'z.ai': 'zai',
};

const VENDOR_NAMES: Readonly<Record<string, string>> = {
  openai: 'OpenAI',
  anthropic: 'Anthropic',
  deepseek: 'DeepSeek',
  gemini: 'Gemini',
  grok: 'Grok',
  zai: 'Z.ai GLM',
};

export function normalizeVendor(id: string): string {
  const lower = id.toLowerCase();
  return lookUp(VENDOR_ALIASES, lower) ?? lower;
}

export function vendorDisplayName(id: string): string {
  return lookUp(VENDOR_NAMES, normalizeVendor(id)) ?? id;
}
