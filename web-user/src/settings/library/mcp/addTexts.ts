import type { TextTemplate } from '@qd/core/text.ts';
import { items } from '../libraryTexts.ts';

export const addTexts = {
  title: { zh: '添加到插件库', en: 'Add to library' },
  itemType: { zh: '类型', en: 'Item type' },
  addTo: { zh: '添加到', en: 'Add to' },
  chooseFiles: { zh: '选择文件，或拖到这里', en: 'Choose files or drop them here' },
  chooseOnly: { zh: '选择文件', en: 'Choose files' },
  pluginFormat: {
    zh: '插件 ZIP 或 plugin.json · 每个不超过 10 MB',
    en: 'Plugin ZIP or plugin.json · Up to 10 MB each',
  },
  skillFormat: {
    zh: 'SKILL.md 或 Skill ZIP · 每个不超过 10 MB',
    en: 'SKILL.md or Skill ZIP · Up to 10 MB each',
  },
  mcpFormat: {
    zh: 'MCP JSON 配置 · 每个不超过 10 MB',
    en: 'MCP JSON configuration · Up to 10 MB each',
  },
  deviceOffline: {
    zh: '这台设备已离线。连接后才能添加，也可以回到「云端共享」。',
    en: 'This device is offline. Connect it to add items, or return to Cloud shared.',
  },
  deviceSoon: {
    zh: '添加到设备即将开放，现在可以切换到「云端共享」添加。',
    en: 'Adding to a device is coming soon. Switch to Cloud shared to add items.',
  },
  kindSoon: {
    zh: '插件和 Skill 文件导入即将开放，现在可以导入 MCP JSON 配置。',
    en: 'Plugin and Skill file import is coming soon. You can import MCP JSON configurations now.',
  },
  manual: { zh: '手动配置 MCP', en: 'Configure MCP manually' },
  import: { zh: '导入', en: 'Import' },
  importItems: { zh: '导入 {n} 项', en: (values) => `Import ${items(values)}` },
  reading: { zh: '正在读取文件…', en: 'Reading files…' },
  startDisabled: {
    zh: '导入后默认停用，需要时在列表里启用。',
    en: 'Imported items start disabled. Enable them from the list when needed.',
  },
  importFailed: { zh: '导入失败：{why}', en: 'Import failed: {why}' },
} satisfies Record<string, TextTemplate>;
