/*
 * Holds the Chinese and English wording for the cloud server's page and its desktop. An entry is a
 * pair of strings, with {name} where a value goes, or has a function for English where words must
 * agree with a number. Values are matched by name, not by position: pastDue has {date} before
 * {action} in Chinese and after it in English. Renaming a placeholder therefore means changing
 * both languages and the callers together. Two entries come from rightPanelTexts, so a change
 * there shows here too. The satisfies clause checks each entry but keeps the exact keys, so a
 * mistyped key fails to compile.
 */
import type { TextTemplate, TextValues } from '@qd/core/text.ts';
import { rightPanelTexts } from '#app/sessions/rightPanelTexts.ts';
import { pluralWord } from '#kit/text/brand.ts';

/**
 * Writes a number together with its English noun: 1 gives "1 task", 3 gives "3 tasks". It serves
 * both texts that count running tasks, so the noun is chosen in one place. A missing n counts as
 * 0, so the word "undefined" can't get into the sentence. The Chinese strings do without such a
 * function, because 个任务 stays the same for any number and {n} is enough.
 */
const tasks = ({ n = 0 }: TextValues) => `${n} ${pluralWord(n, 'task', 'tasks')}`;

/** What the interface says of the cloud server and its desktop. */
export const serverTexts = {
  // The page
  title: { zh: '云主机', en: 'Cloud server' },
  offerLine: {
    zh: 'Agent 在云主机上运行任务，按月订阅。',
    en: 'Agents run your tasks on a cloud server, billed monthly.',
  },
  pageLine: {
    zh: '你的项目、任务和定时任务都在这台云主机上运行。',
    en: 'Your projects, tasks and schedules all run on this cloud server.',
  },
  linux: { zh: 'Linux 云主机', en: 'Linux cloud server' },
  spec: { zh: '{mem} GB 内存 · {cpu} 核', en: '{mem} GB RAM · {cpu} vCPU' },
  agentRunning: {
    zh: 'Agent 正在运行 {n} 个任务',
    // Only the noun changes with the number here: "Agent is running 1 task", "Agent is running 3
    // tasks". The verb belongs to the agent and stays singular. A plain string with {n} would have
    // to settle for one form of the noun. Both languages read the same value n, so callers pass it
    // alike whichever language is on.
    en: (values) => `Agent is running ${tasks(values)}`,
  },
  blocked: {
    zh: '云主机正在开通，完成后即可打开桌面',
    en: 'Your cloud server is being set up. You can open the desktop when it’s done',
  },
  secretsWarning: {
    zh: '不要在云主机上用明文文件保存密码或密钥，请改用{secrets}（加密保存，运行时以环境变量注入）',
    en: 'Don’t keep passwords or keys in plain-text files on the cloud server. Use {secrets} instead (encrypted, injected as environment variables at run time)',
  },
  workspaceSecrets: { zh: '工作区密钥', en: 'workspace secrets' },
  subscriptionFailed: {
    zh: '读取订阅失败：{error}',
    en: 'Couldn’t load your subscription: {error}',
  },
  pastDue: {
    zh: '续费扣款没有成功。请在 {date} 前{action}，否则云主机会停机。',
    en: 'Your renewal payment didn’t go through. {action} before {date}, or your cloud server will stop.',
  },
  updateMethodBefore: { zh: '更新付款方式', en: 'Update your payment method' },
  contactSupportBefore: { zh: '联系客服', en: 'Contact support' },
  updateMethod: { zh: '更新付款方式', en: 'Update payment method' },
  region: { zh: '地区', en: 'Region' },
  egressIp: { zh: '出口 IP', en: 'Egress IP' },
  copyIp: { zh: '复制 IP', en: 'Copy IP' },
  ipCopied: { zh: '已复制出口 IP', en: 'Egress IP copied' },
  latency: { zh: '延迟 {ms} ms', en: 'Latency {ms} ms' },
  storage: { zh: '存储', en: 'Storage' },
  used: { zh: '已用 {v}', en: '{v} used' },
  traffic: { zh: '流量', en: 'Traffic' },
  outbound: { zh: '每月出站 {n} GB', en: '{n} GB outbound / month' },
  desktopToday: { zh: '今日桌面 {used} / {limit}', en: 'Desktop today {used} / {limit}' },
  monthly: { zh: '月费', en: 'Monthly' },
  renews: { zh: '自动续订', en: 'Renews' },
  ends: { zh: '到期', en: 'Ends' },
  tasksStop: { zh: ' · 之后停止运行任务', en: ' · Tasks stop after this date' },
  endsOn: { zh: ' · {date} 到期', en: ' · Ends {date}' },
  projects: { zh: '项目', en: 'Projects' },
  nProjects: { zh: '{n} 个', en: '{n}' },
  viewBilling: { zh: '查看账单', en: 'View billing' },
  paymentAndInvoices: { zh: '付款与发票', en: 'Payment & invoices' },
  resumeRenewal: { zh: '恢复续订', en: 'Resume renewal' },
  cancelRenewal: { zh: '取消续订', en: 'Cancel renewal' },

  // The desktop
  connecting: { zh: '正在连接', en: 'Connecting' },
  connected: { zh: '已连接', en: 'Connected' },
  connectedMs: { zh: '已连接 · {ms} ms', en: 'Connected · {ms} ms' },
  reconnecting: { zh: '正在重连', en: 'Reconnecting' },
  notConnected: { zh: '未连接', en: 'Not connected' },
  connectionLost: { zh: '连接已断开', en: 'Connection lost' },
  desktopUnavailable: { zh: '桌面不可用', en: 'Desktop unavailable' },
  notReadyYet: { zh: '桌面还没就绪', en: 'The desktop isn’t ready yet' },
  gettingReady: { zh: '正在准备桌面', en: 'Getting the desktop ready' },
  preparingDesktop: { zh: '桌面准备中', en: 'Preparing desktop' },
  desktopStarting: { zh: '桌面启动中', en: 'Desktop starting' },
  takeControl: rightPanelTexts.takeControl,
  takeControlTip: {
    zh: 'Agent 不会暂停，你们可能会同时操作',
    en: "The agent won't pause — you may both be acting at once",
  },
  viewOnly: { zh: '仅查看', en: 'View only' },
  viewOnlyTip: {
    zh: '交还键盘和鼠标，继续查看',
    en: 'Hand back keyboard and mouse, keep watching',
  },
  viewOnlyOnPhones: { zh: '手机上只能查看', en: 'View only on phones' },
  timeInControl: { zh: '接管时长', en: 'Time in control' },
  takeControlTitle: { zh: '接管云主机？', en: 'Take control of the cloud server?' },
  stillRunning: {
    zh: 'Agent 还在运行，你们可能会同时操作。',
    en: 'The agent is still running. You may both be acting at once.',
  },
  runningTasks: { zh: '正在运行的任务', en: 'Running tasks' },
  untitledTask: { zh: '未命名任务', en: 'Untitled task' },
  nRunning: {
    zh: '有 {n} 个任务正在运行。',
    // Noun and verb both follow the number: 1 gives "1 task is running.", 2 gives "2 tasks are
    // running." The verb is chosen apart from the noun, so n is read twice, once inside tasks and
    // once here. Both readings must fall back to the same number when n is missing. If only one of
    // the fallbacks changed, the sentence could join a singular noun to a plural verb. The full
    // stop belongs to the text, as in the Chinese string.
    en: (values) => `${tasks(values)} ${pluralWord(values.n ?? 0, 'is', 'are')} running.`,
  },
  controlNote: {
    zh: '接管不会暂停任务。点「仅查看」即可交还，你的操作会记录在这些对话里。',
    en: 'Taking control doesn’t pause tasks. Click View only to hand back; what you did is noted in these chats.',
  },
  keysOut: {
    zh: '键盘在云主机上，按 {keys} 回到这里',
    en: 'Your keys go to the cloud server. {keys} brings them back',
  },
  youHaveControl: { zh: '你正在操作', en: 'You have control' },
  waitingForYou: { zh: '等你处理', en: 'Waiting for you' },
  agentIsWorking: { zh: 'Agent 正在操作', en: 'Agent is working' },
  controlledElsewhere: { zh: '已在别处接管', en: 'Controlled elsewhere' },
  idle: { zh: '空闲', en: 'Idle' },
  conflictHint: {
    zh: '你正在操作，Agent 也在运行，双方的操作可能冲突',
    en: 'You have control and the agent is still running — your actions may conflict',
  },
  dismissNotice: { zh: '关闭提示', en: 'Dismiss notice' },
  takenElsewhere: {
    zh: '你已在另一个窗口接管，这里只能查看',
    en: 'You took control in another window, so this one is view only',
  },
  takenElsewhereSwitch: {
    zh: '你已在另一个窗口接管，这里只能查看。点「接管」可以切换回来',
    en: 'You took control in another window, so this one is view only. Use Take control to switch back',
  },
  controlEnded: {
    zh: '接管已结束（30 分钟没有操作或连接断开），现在只能查看',
    en: 'Control ended (30 minutes idle or disconnected). Now view only',
  },
  controlSessionEnded: {
    zh: '接管已结束，可以再次接管',
    en: 'Your control session ended. You can take control again',
  },
  takingWhenReady: {
    zh: '正在准备桌面，就绪后自动接管',
    en: 'Getting the desktop ready. You’ll take control when it’s ready',
  },
  notReadyTryLater: {
    zh: '桌面还没就绪，请稍后重试',
    en: 'The desktop isn’t ready yet. Try again later',
  },
  takeFailed: { zh: '接管失败：{error}', en: 'Couldn’t take control: {error}' },
  releaseFailed: { zh: '交还失败：{error}', en: 'Couldn’t hand back: {error}' },
  serverUnavailable: { zh: '云主机不可用', en: 'Cloud server unavailable' },
  serverUnavailableLine: {
    zh: '状态：{state}。云主机运行后才能使用桌面。',
    en: 'Status: {state}. The desktop is available once the cloud server is running.',
  },
  unknown: { zh: '未知', en: 'Unknown' },
  noServer: { zh: '还没有云主机', en: 'No cloud server yet' },
  noServerLine: {
    zh: '开通云主机后，可以在这里实时查看 Agent 的桌面。',
    en: 'Get a cloud server to watch the agent’s desktop here in real time.',
  },
  getServer: { zh: '开通云主机', en: 'Get a cloud server' },
  unsupported: {
    zh: '这台云主机还不支持桌面',
    en: 'This cloud server doesn’t support the desktop yet',
  },
  unsupportedLine: {
    zh: '平台会在下次维护时自动升级，不用操作。',
    en: 'It upgrades automatically at the next maintenance. Nothing to do.',
  },
  unsupportedNote: {
    zh: '这台云主机还不支持桌面，平台会在下次维护时自动升级',
    en: 'This cloud server doesn’t support the desktop yet. It upgrades automatically at the next maintenance',
  },
  timedOutLine: {
    zh: '已经等了 2 分钟，可以重试。',
    en: 'We waited 2 minutes. You can try again.',
  },
  justStarted: {
    zh: '云主机刚启动或正在更新，就绪后自动连接。',
    en: 'The cloud server just started or is updating. It connects automatically when ready.',
  },
  startingSoon: { zh: '桌面启动中，马上连接…', en: 'Desktop starting, connecting shortly…' },
  connectingToServer: { zh: '正在连接云主机…', en: 'Connecting to the cloud server…' },
  reconnectingNow: { zh: '正在重连…', en: 'Reconnecting…' },
  tryAgain: { zh: '重试', en: 'Try again' },
  unreachable: { zh: '连不上云主机', en: 'Can’t reach the cloud server' },
  limitReached: {
    zh: '桌面流量或窗口数已达上限，请稍后重试。',
    en: 'Desktop traffic or window limit reached. Try again later.',
  },
  tooManyViews: {
    zh: '桌面没有连上。一台云主机最多同时显示 3 个桌面，请关闭其他窗口后重试',
    en: 'The desktop didn’t connect. A cloud server can show at most 3 desktop views at once. Close other windows and try again',
  },
  trafficUsedUp: {
    zh: '今天的桌面流量已用完，UTC 00:00 重置；Agent 和任务不受影响',
    en: 'Today’s desktop traffic is used up. It resets at 00:00 UTC; agents and tasks aren’t affected',
  },
  serverNotReady: {
    zh: '云主机还没就绪，请稍后重试',
    en: 'The cloud server isn’t ready yet. Try again later',
  },
  noPlan: {
    zh: '没有有效的云主机套餐，无法显示桌面',
    en: 'No active cloud server plan, so the desktop can’t be shown',
  },
  desktopStopped: {
    zh: '云主机桌面已停止，重新连接后继续',
    en: 'The cloud server desktop stopped. Reconnect to continue',
  },
  desktopBack: { zh: '桌面已恢复，可以重新连接', en: 'The desktop is back. You can reconnect' },
  fullScreenLabel: { zh: '云主机全屏', en: 'Cloud server full screen' },
  viewFullScreen: rightPanelTexts.fullView,
  doubleClick: { zh: '双击全屏查看', en: 'Double-click for full screen' },
  openInFullScreen: { zh: '已在全屏中打开', en: 'Open in full screen' },
  system: { zh: '系统', en: 'System' },
  specShort: { zh: '{cpu} 核 · {ram} GB', en: '{cpu} vCPU · {ram} GB' },
  manageServer: { zh: '管理云主机', en: 'Manage cloud server' },
  openDesktop: { zh: '打开桌面', en: 'Open desktop' },
  desktopPreview: { zh: '桌面预览（点击全屏查看）', en: 'Desktop preview (click for full screen)' },
  settingUp: { zh: '开通中', en: 'Setting up' },
  serverNotRunning: { zh: '云主机未运行', en: 'Cloud server not running' },
  desktopNotSupported: { zh: '不支持桌面', en: 'Desktop not supported' },
  serverDesktop: { zh: '云主机桌面', en: 'Cloud server desktop' },
  reconnectingFrame: { zh: '云主机桌面（正在重连）', en: 'Cloud server desktop (reconnecting)' },
  previousFrame: { zh: '云主机桌面（上一个画面）', en: 'Cloud server desktop (previous frame)' },
} satisfies Record<string, TextTemplate>;
