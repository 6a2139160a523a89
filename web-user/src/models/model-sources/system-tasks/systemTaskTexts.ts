import type { TextPair } from '@qd/core/text.ts';
import { withBrand } from '#kit/text/brand.ts';

export const systemTaskTexts = withBrand({
  title: { zh: '系统任务模型', en: 'System task models' },
  about: { zh: '系统任务模型说明', en: 'About system task models' },
  info: {
    zh: '系统助手、环境修复、会话起名当前实际使用的模型，按订阅、自带 Key、{brand} 的顺序选用；会话起名在服务端运行，不使用订阅。要更换，请在订阅或 Key 那一行改“AI 助理”的模型。',
    en: 'Models the system assistant, environment repair and chat titles use right now, picked in order: subscription, BYOK, {brand}. Chat titles run on the server and don’t use subscriptions. To change one, edit the “AI assistant” model on that subscription or key row.',
  },
  loadFailed: { zh: '读取失败', en: 'Couldn’t load' },
  loadFailedSub: {
    zh: '暂时拿不到系统任务正在使用的模型，任务本身不受影响。',
    en: 'We can’t read which models system tasks use right now. Tasks aren’t affected.',
  },
  namedSource: { zh: '{src}（{name}）', en: '{src} ({name})' },
  effort: { zh: '强度 {v}', en: 'Effort {v}' },
} satisfies Record<string, TextPair>);

/** What the service does by itself, as it is listed. */
export const systemTaskPurposeTexts = {
  assistant: { zh: '系统助手', en: 'System assistant' },
  system_repair: { zh: '环境修复', en: 'Environment repair' },
  session_title: { zh: '会话起名', en: 'Chat titles' },
} satisfies Record<string, TextPair>;

export const systemTaskSourceTexts: Readonly<Record<string, TextPair>> = {
  user_override: { zh: '你的设置', en: 'Your setting' },
  subscription: { zh: '订阅', en: 'Subscription' },
  byok: { zh: '自带 Key', en: 'BYOK' },
  system_default: { zh: 'Plus', en: 'Plus' },
};
