import type { TextPair } from '@qd/core/text.ts';

export const adminTexts = {
  access: { zh: '云主机管理员权限', en: 'Admin access on cloud server' },
  accessSub: {
    zh: '开启后 Agent 可以在云主机上安装软件、调整系统配置；默认开启',
    en: 'Lets the agent install software and change system settings on the cloud server. On by default.',
  },
  savedForLater: {
    zh: '已保存，开通云主机后生效',
    en: 'Saved. Takes effect once you get a cloud server.',
  },

  // How a change ended
  nowOn: { zh: '管理员权限已在云主机上生效', en: 'Admin access is on for the cloud server' },
  nowOff: { zh: '管理员权限已关闭', en: 'Admin access is off' },
  notApplied: {
    zh: '云主机没能应用管理员权限设置',
    en: 'The cloud server couldn’t apply the admin access setting',
  },

  // What the cloud server reports
  state: { zh: '实际状态', en: 'Current state' },
  loadFailed: { zh: '读取失败：{error}', en: 'Couldn’t load: {error}' },
  noServer: {
    zh: '还没有云主机，开通后按上面的设置生效',
    en: 'No cloud server yet. These settings apply once you get one.',
  },
  applyingSub: {
    zh: '已保存，云主机下次上报后生效，通常不到 1 分钟',
    en: 'Saved. Takes effect when the cloud server next reports in, usually within a minute.',
  },
  applying: { zh: '应用中', en: 'Applying' },
  failedSub: {
    zh: '云主机没能应用这项设置，目前仍是之前的状态',
    en: 'The cloud server couldn’t apply this setting and is still on the previous state.',
  },
  failed: { zh: '应用失败', en: 'Failed' },
  unsupportedSub: {
    zh: '这台云主机的版本还不支持，平台会在下次维护时自动升级',
    en: 'This cloud server’s version doesn’t support it yet. It upgrades automatically at the next maintenance.',
  },
  unsupported: { zh: '需要升级云主机', en: 'Cloud server needs an upgrade' },
  reportedAt: { zh: '云主机上报于 {time}', en: 'Cloud server reported at {time}' },
  reported: { zh: '云主机已上报', en: 'Cloud server reported' },
  on: { zh: '已生效', en: 'In effect' },
  off: { zh: '已关闭', en: 'Off' },
  notReported: { zh: '云主机还没有上报', en: 'Cloud server hasn’t reported yet' },
} satisfies Record<string, TextPair>;
