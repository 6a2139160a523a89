import type { Project } from '@qd/contracts/project.ts';
import type { TextPair } from '@qd/core/text.ts';
import { commonWords } from '#kit/text/commonWords.ts';

const texts = {
  stCreating: { zh: '创建中', en: 'Creating' },
  stFailed: { zh: '来源准备失败', en: 'Source setup failed' },
  hintPreparing: {
    zh: '正在准备项目目录与仓库，完成后即可开始任务',
    en: 'Preparing the project folder and repository. You can start tasks once it’s done.',
  },
  hintRelink: {
    zh: '请检查仓库授权后在设置中重新关联',
    en: 'Check repository access, then relink it in Settings',
  },
  localOnly: { zh: '只在本机', en: 'This computer only' },
  localOnlyHint: {
    zh: '没有云端副本，只在登记它的设备上运行；网页可看会话记录',
    en: 'No cloud copy — runs only on the device that added it; session history is viewable on the web',
  },
  unpublished: { zh: '待发布', en: 'Unpublished' },
  unpublishedHint: {
    zh: '环境有未发布的修改，重新发布后生效',
    en: 'The environment has unpublished changes. Publish again to apply them.',
  },
  readyHint: {
    zh: '环境已就绪，发布到云主机后生效；不影响开始任务',
    en: 'Environment ready — applies once published to the cloud server. You can start tasks now.',
  },
  envPending: { zh: '待配置环境', en: 'Environment not set up' },
  envPendingHint: {
    zh: '仓库已就绪，可以直接开始任务。点击让 AI 配置运行环境（安装依赖、检查网络、密钥与环境变量）',
    en: 'Repository ready — you can start tasks now. Click to let AI set up the environment (install dependencies, check network, secrets and environment variables).',
  },
  envRunning: { zh: '正在配置', en: 'Setting up' },
  envRunningHint: {
    zh: '正在配置运行环境，期间可以继续使用项目',
    en: 'Setting up the environment. You can keep using the project meanwhile.',
  },
  envFailed: { zh: '配置失败', en: 'Setup failed' },
  envFailedHint: {
    zh: '环境配置没有完成，可以重试；不影响开始任务',
    en: 'Environment setup didn’t finish. You can retry; you can still start tasks.',
  },
} satisfies Record<string, TextPair>;

/** A state in a word, and what it means for the user. */
export interface StateBadge {
  label: TextPair;
  tone: 'info' | 'danger' | 'neutral' | 'warning';
  hint?: TextPair;
}

type Stated = Pick<Project, 'state' | 'run_location' | 'env_status' | 'env_publish_pending'>;

/** What is to say of a project: of itself first, then of its environment. */
export function projectBadge(project: Stated): StateBadge | undefined {
  const notice = projectNoticeBadge(project);
  if (notice) return notice;
  if (project.run_location === 'local') {
    return { label: texts.localOnly, tone: 'neutral', hint: texts.localOnlyHint };
  }
  switch (project.env_status) {
    case 'published':
      return project.env_publish_pending
        ? { label: texts.unpublished, tone: 'info', hint: texts.unpublishedHint }
        : undefined;
    case 'ready':
      return { label: texts.unpublished, tone: 'info', hint: texts.readyHint };
    case 'pending':
      return { label: texts.envPending, tone: 'info', hint: texts.envPendingHint };
    case 'running':
      return { label: texts.envRunning, tone: 'info', hint: texts.envRunningHint };
    case 'failed':
      return { label: texts.envFailed, tone: 'warning', hint: texts.envFailedHint };
    default:
      return undefined;
  }
}

/** Why a project can't be used as others can. */
export function projectNoticeBadge({ state }: Pick<Project, 'state'>): StateBadge | undefined {
  switch (state) {
    case 'creating':
      return { label: texts.stCreating, tone: 'info', hint: texts.hintPreparing };
    case 'initializing':
      return { label: commonWords.preparing, tone: 'info', hint: texts.hintPreparing };
    case 'failed':
      return { label: texts.stFailed, tone: 'danger', hint: texts.hintRelink };
    case 'deleted':
      return { label: commonWords.deleted, tone: 'neutral' };
    default:
      return undefined;
  }
}
