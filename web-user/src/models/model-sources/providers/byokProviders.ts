import { BRAND } from '@qd/brand/brand.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import type { Translate } from '#kit/text/useT.ts';

/** A gateway or vendor for which the user can add a key. */
export interface ByokProvider {
  id: string;
  group: 'gw' | 'vd';
  name: string;
  /** Where the name differs in English. */
  en?: string;
  /** Where its API is. What stands in braces is the user's to fill in. */
  base: string;
  format: ApiFormat;
  /** What else people call it, for the search. */
  kw?: string;
}

/** Which API an endpoint speaks. */
export type ApiFormat = 'openai' | 'anthropic';

/** The most keys a user may add. The plan's own doesn't count. */
export const MAX_BYOK_KEYS = 10;

const gateway = { group: 'gw', format: 'openai' } as const;
const vendor = { group: 'vd', format: 'openai' } as const;

/** Gateways first, as they are listed. */
export const BYOK_PROVIDERS: readonly ByokProvider[] = [
  { ...gateway, id: 'tolvenar', name: BRAND.name, base: BRAND.links.modelGateway, kw: 'tolvenar' },
  { ...gateway, id: 'openrouter', name: 'OpenRouter', base: 'https://openrouter.ai/api/v1' },
  {
    ...gateway,
    id: 'siliconflow',
    name: '硅基流动 SiliconFlow',
    en: 'SiliconFlow',
    base: 'https://api.siliconflow.cn/v1',
    kw: 'siliconflow siliconcloud 硅基',
  },
  { ...gateway, id: 'together', name: 'Together AI', base: 'https://api.together.xyz/v1' },
  { ...gateway, id: 'groq', name: 'Groq', base: 'https://api.groq.com/openai/v1' },
  {
    ...gateway,
    id: 'fireworks',
    name: 'Fireworks AI',
    base: 'https://api.fireworks.ai/inference/v1',
  },
  { ...gateway, id: 'vercel', name: 'Vercel AI Gateway', base: 'https://ai-gateway.vercel.sh/v1' },
  {
    ...gateway,
    id: 'cloudflare',
    name: 'Cloudflare AI Gateway',
    base: 'https://gateway.ai.cloudflare.com/v1/{account_id}/{gateway}/compat',
  },
  { ...gateway, id: 'novita', name: 'Novita AI', base: 'https://api.novita.ai/v3/openai' },
  {
    ...gateway,
    id: 'azure',
    name: 'Azure OpenAI',
    base: 'https://{resource}.openai.azure.com/openai/v1',
    kw: 'microsoft',
  },
  {
    ...vendor,
    id: 'openai',
    name: 'OpenAI',
    base: 'https://api.openai.com/v1',
    kw: 'gpt chatgpt',
  },
  {
    ...vendor,
    id: 'anthropic',
    name: 'Anthropic',
    base: 'https://api.anthropic.com',
    format: 'anthropic',
    kw: 'claude',
  },
  {
    ...vendor,
    id: 'gemini',
    name: 'Google Gemini',
    base: 'https://generativelanguage.googleapis.com/v1beta/openai',
    kw: 'google 谷歌',
  },
  {
    ...vendor,
    id: 'deepseek',
    name: 'DeepSeek',
    base: 'https://api.deepseek.com',
    kw: '深度求索',
  },
  { ...vendor, id: 'xai', name: 'xAI', base: 'https://api.x.ai/v1', kw: 'grok' },
  { ...vendor, id: 'mistral', name: 'Mistral AI', base: 'https://api.mistral.ai/v1' },
  {
    ...vendor,
    id: 'moonshot',
    name: '月之暗面 Kimi',
    en: 'Moonshot (Kimi)',
    base: 'https://api.moonshot.cn/v1',
    kw: 'moonshot kimi 月之暗面',
  },
  {
    ...vendor,
    id: 'zhipu',
    name: '智谱 GLM',
    en: 'Zhipu GLM',
    base: 'https://open.bigmodel.cn/api/paas/v4',
    kw: 'zhipu glm z.ai bigmodel',
  },
  {
    ...vendor,
    id: 'qwen',
    name: '通义千问（阿里云百炼）',
    en: 'Qwen (Alibaba Bailian)',
    base: 'https://dashscope.aliyuncs.com/compatible-mode/v1',
    kw: 'qwen tongyi dashscope bailian 阿里 百炼',
  },
  {
    ...vendor,
    id: 'minimax',
    name: 'MiniMax',
    base: 'https://api.minimaxi.com/v1',
    kw: '海螺',
  },
  {
    ...vendor,
    id: 'doubao',
    name: '豆包（火山方舟）',
    en: 'Doubao (Volcano Ark)',
    base: 'https://ark.cn-beijing.volces.com/api/v3',
    kw: 'doubao volcengine 火山 字节 bytedance ark',
  },
];

/** What the service calls the vendor of a key. It has no name for most gateways. */
const PROVIDER_VENDORS: Readonly<Record<string, string>> = {
  tolvenar: 'tolvenar',
  openai: 'openai',
  anthropic: 'anthropic',
  gemini: 'google',
  deepseek: 'deepseek',
  xai: 'xai',
  mistral: 'mistral',
  moonshot: 'moonshot',
  zhipu: 'zhipu',
  qwen: 'qwen',
  minimax: 'minimax',
  doubao: 'other',
};

export function findProvider(id: string | undefined): ByokProvider | undefined {
  return BYOK_PROVIDERS.find((provider) => provider.id === id);
}

export function providerName({ name, en = name }: ByokProvider, t: Translate): string {
  return t({ zh: name, en });
}

/** Any other address, even one further down the same host, is the user's own endpoint. */
export function providerByBaseUrl(baseUrl: string): ByokProvider | undefined {
  const address = baseUrl.trim().replace(/\/+$/, '');
  return BYOK_PROVIDERS.find(({ base }) => base === address);
}

/** Complete enough to send a key to. */
export function isValidCustomBaseUrl(baseUrl: string): boolean {
  return /^https:\/\/[^\s{}]+$/.test(baseUrl.trim());
}

export function vendorOfProvider(id: string | undefined): string | undefined {
  return lookUp(PROVIDER_VENDORS, id);
}
