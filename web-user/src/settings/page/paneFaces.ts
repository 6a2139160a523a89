import type { TextPair } from '@qd/core/text.ts';
import type { IconName } from '#kit/ui/index.ts';

/** How the page shows a pane. Whichever feature it belongs to, it is found here by its id. */
export interface PaneFace {
  icon: IconName;
  /** Stands below the heading. */
  description?: TextPair;
  /** The pane draws its heading itself. */
  ownHeader?: true;
}

const FACES: ReadonlyMap<string, PaneFace> = new Map<string, PaneFace>([
  ['account', { icon: 'user4', ownHeader: true }],
  ['general', { icon: 'settings' }],
  ['inbox', { icon: 'bell', ownHeader: true }],
  ['runner', { icon: 'computer' }],
  [
    'appearance',
    {
      icon: 'contrast',
      description: {
        zh: '选择主题，再选择显示模式。',
        en: 'Choose a theme, then how it appears.',
      },
    },
  ],
  ['shortcuts', { icon: 'command', ownHeader: true }],
  ['usage', { icon: 'chart', ownHeader: true }],
  ['security', { icon: 'shield2' }],
  ['connectors', { icon: 'connector', ownHeader: true }],
  ['library', { icon: 'plugin2', ownHeader: true }],
  [
    'sync',
    {
      icon: 'cloud',
      description: {
        zh: '让本地项目和云端保持同步，换台设备也能继续。',
        en: 'Keeps local projects and the cloud in step, so you can pick up on any device.',
      },
    },
  ],
  ['imports', { icon: 'download', ownHeader: true }],
  [
    'workspace',
    {
      icon: 'grid',
      description: {
        zh: '项目、对话、密钥和环境变量都属于这个工作区。',
        en: 'Projects, chats, secrets and variables belong to this workspace.',
      },
    },
  ],
  ['machines', { icon: 'computer', ownHeader: true }],
  ['wsvars', { icon: 'code', ownHeader: true }],
  [
    'projects',
    {
      icon: 'folders',
      description: {
        zh: '每个项目都有自己的云端环境。点开可查看任务、提交记录和文件，环境和变量在项目设置里配置。',
        en: 'Each project has its own cloud environment. Open one for tasks, commits and files; setup and variables live in its settings.',
      },
    },
  ],
  [
    'archived',
    {
      icon: 'archive',
      description: {
        zh: '在侧栏归档的对话会显示在这里，恢复后回到侧栏。',
        en: 'Chats you archive from the sidebar show up here and return to the sidebar when restored.',
      },
    },
  ],
]);

const OTHER: PaneFace = { icon: 'settings' };

export function paneFace(id: string): PaneFace {
  return FACES.get(id) ?? OTHER;
}
