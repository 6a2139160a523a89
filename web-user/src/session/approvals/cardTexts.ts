import type { TextTemplate } from '@qd/core/text.ts';
import { requestTexts } from '#app/requests/index.ts';

/** What the cards of requests say, wherever they stand. */
export const approvalCardTexts = {
  ...requestTexts,

  // Names of cards
  agentQuestion: { zh: 'Agent 提问', en: 'Agent question' },
  permissionRequest: { zh: '权限请求', en: 'Permission request' },
  addSecret: { zh: '添加密钥', en: 'Add secret' },
  approvalTitle: { zh: '需要批准', en: 'Approval' },
  chooseTitle: { zh: '请选择', en: 'Choose an option' },
  questionTitle: { zh: '问题', en: 'Question' },
  waitingReply: { zh: '等待你的回答', en: 'Waiting for your reply' },

  // What became of a request
  resolved: { zh: '已处理', en: 'Resolved' },
  otherDevice: { zh: '已在其他设备处理', en: 'Handled on another device' },
  skippedRequest: { zh: '你跳过了这项请求', en: 'You skipped this request' },
  answered: { zh: '已回答', en: 'Answered' },
  listComma: { zh: '、', en: ', ' },
  replied: { zh: '已回复', en: 'Replied' },
  denied: { zh: '已拒绝', en: 'Denied' },
  allowedOnce: { zh: '已允许这一次', en: 'Allowed once' },
  allowedForTask: { zh: '已允许本任务内的同类操作', en: 'Allowed similar actions for this task' },
  requirement: { zh: '要求：{text}', en: 'Request: {text}' },
  recordHead: { zh: '{head}：', en: '{head}: ' },

  // Steps on a desktop
  deskSkipped: {
    zh: '你选择了不用处理，Agent 已继续',
    en: 'You chose to skip this. Agent continued.',
  },
  deskDoneLocal: {
    zh: '你完成了处理，Agent 已继续',
    en: 'You finished this step. Agent continued.',
  },
  deskDoneCloud: {
    zh: '你在云主机上完成了处理，Agent 已继续',
    en: 'You finished this step on the cloud server. Agent continued.',
  },
  deskDone: { zh: '已处理，Agent 已继续', en: 'Resolved. Agent continued.' },
  deskTitleLocal: { zh: '需要你亲自处理', en: 'Needs you to step in' },
  deskTitleCloud: { zh: '需要你在云主机上处理', en: 'Needs you on the cloud server' },
  deskHelpLocal: {
    zh: 'Agent 需要你亲自完成一步操作（如登录、二次验证），完成后点“已处理”；不需要了点“不用了”。',
    en: 'Agent needs you to complete a step yourself (like signing in or two-factor verification). Click “Resolved” when you’re done, or “Not now” if it’s no longer needed.',
  },
  deskHelpCloud: {
    zh: 'Agent 需要你在云主机桌面上完成操作（如登录、二次验证），完成后点“已处理”；不需要了点“不用了”。',
    en: 'Agent needs you to complete a step on the cloud server desktop (like signing in or two-factor verification). Click “Resolved” when you’re done, or “Not now” if it’s no longer needed.',
  },
  dockHelpLocal: {
    zh: '请在这台电脑上完成这一步（如登录、二次验证），然后告诉我。',
    en: 'Complete this step on this computer (like signing in or two-factor verification), then let me know.',
  },
  dockHelpCloud: {
    zh: '请在云主机中完成这一步（如登录、二次验证），然后告诉我。',
    en: 'Complete this step on the cloud server (like signing in or two-factor verification), then let me know.',
  },
  viewCloudServer: { zh: '查看云主机', en: 'View cloud server' },
  takeControl: { zh: '去处理', en: 'Take control' },
  notNow: { zh: '不用了', en: 'Not now' },

  // E-mails
  mailConfirm: { zh: '发送邮件前需要你确认', en: 'Confirm before sending' },
  dontSend: { zh: '不发送', en: 'Don’t send' },
  mailNotSent: { zh: '你没有发送这封邮件', en: 'You chose not to send this email' },
  mailFrom: { zh: '发件人', en: 'From' },
  mailTo: { zh: '收件人', en: 'To' },
  mailCc: { zh: '抄送', en: 'Cc' },
  mailBcc: { zh: '密送', en: 'Bcc' },
  mailSubject: { zh: '主题', en: 'Subject' },
  /** `to` is the first recipient, possibly empty. */
  mailAllowed: {
    zh: ({ to }) => `已发送邮件${to ? `给 ${to}` : ''}`,
    en: ({ to }) => `Email sent${to ? ` to ${to}` : ''}`,
  },

  // Questions and permissions
  agentAsks: { zh: 'Agent 想问你', en: 'Agent has a question' },
  allowForTask: { zh: '本任务内都允许', en: 'Allow for this task' },
  dontAllow: { zh: '不允许', en: 'Don’t allow' },
  /** The name of the tool stands between the two. */
  runToolPre: { zh: '允许执行 ', en: 'Allow ' },
  runToolPost: { zh: ' 吗？', en: ' to run?' },
  runIt: { zh: '允许执行吗？', en: 'Allow it to run?' },
  needsConfirm: { zh: '需要你确认', en: 'Needs your confirmation' },
  options: { zh: '选项', en: 'Options' },
  somethingElseEllipsis: { zh: '其他要求…', en: 'Something else…' },
  somethingElse: { zh: '其他要求', en: 'Something else' },
  otherEllipsis: { zh: '其他…', en: 'Other…' },
  otherAnswer: { zh: '其他回答：{q}', en: 'Other answer: {q}' },
  secretAnswerPh: { zh: '输入答案（不会显示）', en: 'Enter answer (hidden)' },
  answerPh: { zh: '输入你的回答…', en: 'Type your answer…' },
  replyPh: { zh: '回复…', en: 'Reply…' },
  answer: { zh: '回答', en: 'Answer' },
  prevQuestion: { zh: '上一题', en: 'Previous' },
  nextQuestion: { zh: '下一题', en: 'Next' },
  questionOf: { zh: '第 {i} / {n} 题', en: 'Question {i} of {n}' },
  submit: { zh: '提交', en: 'Submit' },

  // Answers that failed
  reasonUnknownQuestion: {
    zh: '有题目已不在这张卡里（可能已在别处答过），请刷新后再答',
    en: 'Some questions are no longer on this card (they may have been answered elsewhere). Refresh and answer again.',
  },
  reasonTooMany: {
    zh: '单选题只能选一项，请改一下再发送',
    en: 'Single-choice questions take one answer. Fix it and send again.',
  },
  reasonNotOption: {
    zh: '有题目只能从给出的选项里选，不能自己填写',
    en: 'Some questions only accept the given options, not your own answer.',
  },
  deviceOffline: {
    zh: '运行这个任务的设备不在线，等它上线后重试，或把任务交回云端',
    en: 'The device running this task is offline. Retry when it’s back online, or hand the task back to the cloud.',
  },
  answerTimedOut: { zh: '答复超时，可重试', en: 'Reply timed out. You can retry.' },
  answerFailed: { zh: '答复失败：{error}，可重试', en: 'Reply failed: {error}. You can retry.' },

  // Secrets
  needSecret: { zh: '需要 {name} 才能继续。', en: 'Provide {name} to continue.' },
  aSecret: { zh: '一个密钥', en: 'a secret' },
  secretProvided: {
    zh: '已提供 {name}，原值不进入对话',
    en: '{name} provided. The value stays out of the chat.',
  },
  secretWord: { zh: '密钥', en: 'Secret' },
  secretHelp: {
    zh: '只在这次任务里使用，不会显示在对话中。',
    en: 'Used only for this task. Its value won’t appear in the chat.',
  },
  secretNotProvided: { zh: '未提供密钥', en: 'No secret provided' },
  enterSecret: { zh: '输入密钥', en: 'Enter secret' },
  hideSecret: { zh: '隐藏密钥', en: 'Hide secret' },
  showSecret: { zh: '显示密钥', en: 'Show secret' },

  // Sensitive places
  sensNeedNamed: {
    zh: 'Agent 需要访问「{name}」上的敏感位置。',
    en: 'Agent needs to access a sensitive location on “{name}”.',
  },
  sensNeed: {
    zh: 'Agent 需要访问所选设备上的敏感位置。',
    en: 'Agent needs to access a sensitive location on the selected device.',
  },
  sensOnce: {
    zh: '只允许这一次访问，不更改机器授权范围。',
    en: 'Allow this access once, without changing machine permissions.',
  },
  expiresIn: {
    zh: '{n} 秒后过期',
    en: ({ n }) => `Expires in ${n} second${n === 1 ? '' : 's'}`,
  },
} satisfies Record<string, TextTemplate>;
