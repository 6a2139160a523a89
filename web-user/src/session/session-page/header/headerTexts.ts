import type { TextPair } from '@qd/core/text.ts';

export const headerTexts = {
  tip: { zh: '点击重命名', en: 'Click to rename' },
  renameOf: { zh: '重命名对话：{title}', en: 'Rename chat: {title}' },
  name: { zh: '对话名称', en: 'Chat name' },
  spawnedFrom: { zh: '由「{title}」派出', en: 'Spawned from “{title}”' },
  spawnedOther: { zh: '由其他会话派出', en: 'Spawned from another chat' },
  openParent: { zh: '打开父会话', en: 'Open the parent chat' },
} satisfies Record<string, TextPair>;
