import type { TextPair } from '@qd/core/text.ts';
import { noticeTexts } from '#app/notices/index.ts';

export const planGuideTexts = {
  expiredTitle: { zh: '套餐已到期', en: 'Your plan has expired' },
  expiredText: {
    zh: '云主机正在停机，项目文件与会话历史会保留，续费后自动恢复。',
    en: 'Your cloud server is stopping. Project files and chat history are kept, and it resumes automatically after you renew.',
  },
  renew: { zh: '续费', en: 'Renew' },
  retainedTitle: { zh: '云主机已停机保留', en: 'Cloud server stopped, data kept' },
  retainedText: {
    zh: '保留期内续费即可恢复，项目文件与会话历史都在。',
    en: 'Renew during the retention period to resume. Your project files and chat history are still there.',
  },
  renewResume: { zh: '续费恢复', en: 'Renew to resume' },
  regionTitle: { zh: '套餐地区与工作空间不符', en: 'Plan region doesn’t match your workspace' },
  regionText: {
    zh: '请在账户中确认套餐地区，或联系客服。',
    en: 'Check your plan’s region in Account, or contact support.',
  },
  viewPlan: { zh: '查看套餐', en: 'View plan' },
  quotaTitle: { zh: '额度已用完', en: 'Usage limit reached' },
  quotaText: {
    zh: '余额或赠送额度用完，充值后可继续。',
    en: 'Your balance or bonus limit has run out. Top up to continue.',
  },
  topUp: noticeTexts.topup,
  plusExpiredTitle: { zh: 'Plus 已到期', en: 'Your Plus subscription has ended' },
  plusExpiredText: {
    zh: '重新订阅 Plus 后可以继续这个任务，项目文件与会话历史都会保留。',
    en: 'Subscribe to Plus again to continue this task. Project files and chat history are kept.',
  },
  plusRetainedText: {
    zh: '云主机已停机，项目文件与会话历史都会保留，重新订阅 Plus 后自动恢复。',
    en: 'Your cloud server is stopped. Project files and chat history are kept, and it resumes when you subscribe to Plus again.',
  },
  resubscribe: { zh: '重新订阅', en: 'Resubscribe' },
  plusQuotaTitle: { zh: '模型额度已用完', en: 'Model usage limit reached' },
  plusQuotaText: {
    zh: '这个任务暂时不能继续使用 Plus 包含的模型，可以换用自带订阅或自带 Key 继续。',
    en: 'This task can’t use Plus models for now. Switch to your subscriptions or your own API key to continue.',
  },
  noPlusTitle: noticeTexts.planTitle,
  noPlusText: noticeTexts.planHint,
  upgrade: noticeTexts.upgrade,
} satisfies Record<string, TextPair>;
