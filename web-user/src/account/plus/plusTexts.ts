import type { TextTemplate } from '@qd/core/text.ts';

/** What the screens around the Plus plan say. */
export const plusTexts = {
  perMonth: { zh: '/ 月', en: '/ mo' },
  testPriceTag: { zh: ' · 测试价', en: ' · test price' },
  offTag: { zh: '{zhe} 折', en: '{pct}% off' },
  firstMonth: { zh: '首月', en: 'first month' },
  thenMonthly: { zh: '之后每月 {price}', en: 'Then {price}/mo' },
  introRenewTip: {
    zh: '首月 {first}，之后每月 {renewal}，自动续订，可以随时取消，取消后本期到期前仍可使用。',
    en: '{first} for the first month, then {renewal}/mo. Renews automatically — cancel anytime and keep using it until the end of the current period.',
  },
  cpuCores: { zh: '{n} 核', en: '{n} vCPU' },
  ram: { zh: '内存', en: 'RAM' },
  storage: { zh: '存储', en: 'Storage' },
  traffic: { zh: '月流量', en: 'Traffic / mo' },
  publicIp: { zh: '公网 IP', en: 'Public IP' },
  dedicatedIp: { zh: '独立公网 IP', en: 'Dedicated public IP' },
  planSpec: { zh: '{cpu} 核 {ram}G', en: '{cpu} vCPU · {ram} GB' },
  soldOut: {
    zh: '这个地区暂时售罄，请换一个地区再试。',
    en: 'This region is sold out for now. Try another region.',
  },
  geoNoTarget: {
    zh: '这个地区暂不提供这个规格，请换一个地区再试。',
    en: 'This region doesn’t offer this plan yet. Try another region.',
  },
  alreadySubscribed: {
    zh: '你已经开通了 Plus，不需要重复订阅。',
    en: 'You’re already on Plus. No need to subscribe again.',
  },
  payUnavailable: {
    zh: '暂时无法付款，请稍后再试。',
    en: 'Payments aren’t available right now. Try again later.',
  },
  opsGrant: {
    zh: '内测期间由运营开通，如需开通或续期请联系运营。',
    en: 'During the private beta, plans are provided by our operations team. Contact them to get or extend your plan.',
  },
  opsGrantOk: { zh: '知道了', en: 'Got it' },
  testPlanUnavailable: {
    zh: '这个套餐暂时没有测试价，不能下单，也不会按原价扣款。请稍后再试或联系我们。',
    en: 'This plan has no test price right now, so it can’t be ordered and you won’t be charged the full price. Try again later or contact us.',
  },
  testCouponUnavailable: {
    zh: '测试价暂时不可用，这次没有下单，也没有扣款。请稍后再试或联系我们。',
    en: 'The test price isn’t available right now. No order was placed and you weren’t charged. Try again later or contact us.',
  },
  orderFailed: { zh: '下单失败：{msg}', en: 'Couldn’t place the order: {msg}' },
  notStripe: {
    zh: '这份订阅不是在线付款开通的，不能在这里操作。',
    en: 'This subscription wasn’t paid online, so it can’t be managed here.',
  },
  portalUnavailable: {
    zh: '暂时无法打开付款管理，请稍后再试。',
    en: 'Billing management isn’t available right now. Try again later.',
  },
  noBilling: {
    zh: '还没有付款记录，没有可管理的账单。',
    en: 'No payments yet, so there’s no billing to manage.',
  },
  readyVendors: {
    zh: '云主机已就绪，{names} 等顶尖模型都可以直接用',
    en: 'Your cloud server is ready, and top models from {names} and more are available right away',
  },
  ready: {
    zh: '云主机已就绪，OpenAI、Anthropic、DeepSeek 等顶尖模型都可以直接用',
    en: 'Your cloud server is ready, and top models from OpenAI, Anthropic, DeepSeek and more are available right away',
  },
  confirmingTitle: { zh: '正在确认付款', en: 'Confirming payment' },
  confirmingText: {
    zh: '通常几秒内完成，请不要关闭页面。',
    en: 'This usually takes a few seconds. Please keep this page open.',
  },
  provisioningTitle: { zh: '已付款，正在开通', en: 'Paid — setting up' },
  provisioningText: {
    zh: '正在准备你的云主机，通常需要几分钟。可以先离开这个页面，就绪后会自动生效。',
    en: 'Getting your cloud server ready. This usually takes a few minutes. You can leave this page — it takes effect automatically when ready.',
  },
  successTitle: { zh: 'Plus 已开通', en: 'You’re on Plus' },
  failedTitle: { zh: '付款没有完成', en: 'Payment didn’t go through' },
  failedText: {
    zh: '订单已关闭，没有扣款。可以重新订阅。',
    en: 'The order was closed and you weren’t charged. You can subscribe again.',
  },
  refundedText: {
    zh: '这笔付款已退款。可以重新订阅。',
    en: 'This payment was refunded. You can subscribe again.',
  },
  canceledTitle: { zh: '已放弃付款', en: 'Payment cancelled' },
  canceledText: {
    zh: '没有扣款。需要时可以随时再订阅。',
    en: 'You weren’t charged. Subscribe again whenever you need.',
  },
  timeoutTitle: { zh: '还没有收到付款结果', en: 'No payment result yet' },
  timeoutText: {
    zh: '如果已经完成付款，结果到达后会自动开通，不需要重新付款。可以稍后刷新查看。',
    en: 'If you’ve already paid, Plus turns on automatically once the result arrives — no need to pay again. Refresh later to check.',
  },
  resubscribe: { zh: '重新订阅', en: 'Resubscribe' },
  refresh: { zh: '刷新', en: 'Refresh' },
  retry: { zh: '重试', en: 'Retry' },
  orderNo: { zh: '订单号 {no}', en: 'Order {no}' },
  close: { zh: '关闭', en: 'Close' },
  resultLoadFailed: { zh: '没有读到付款结果', en: 'Couldn’t load the payment result' },
  viewServer: { zh: '查看云主机', en: 'View cloud server' },
  startNow: { zh: '直接开始', en: 'Start now' },
  unpaidTitle: { zh: '超时未付款', en: 'Payment timed out' },
  unpaidText: {
    zh: '这次还没有收到付款，可以重试。如果已经在浏览器里付过款，结果到达后会自动开通，不需要重新付款。',
    en: 'We haven’t received this payment yet. You can try again. If you’ve already paid in your browser, Plus turns on automatically once the result arrives — no need to pay again.',
  },
  getStarted: { zh: '开始使用', en: 'Get started' },
  resumeImport: { zh: '继续刚才的导入', en: 'Continue your import' },
  resumeSchedule: { zh: '继续刚才的定时任务', en: 'Continue your scheduled task' },
  resumeProject: { zh: '继续刚才的新建项目', en: 'Continue creating your project' },
  resumed: { zh: '已恢复自动续订', en: 'Auto-renewal resumed' },
  cancelAsk: { zh: '取消续订？', en: 'Cancel renewal?' },
  cancelDesc: {
    zh: 'Plus 会用到 {end}，之后云主机停止运行任务和定时任务。到期前可以随时恢复。',
    en: 'Plus runs until {end}. After that, your cloud server stops running tasks and schedules. You can resume any time before then.',
  },
  cancelRenewal: { zh: '取消续订', en: 'Cancel renewal' },
  keep: { zh: '保留', en: 'Keep' },
  canceledUntil: { zh: '已取消续订，{end} 到期', en: 'Renewal cancelled — ends {end}' },
  upgrade: { zh: '升级', en: 'Upgrade' },
  ptModels: {
    zh: '包含 OpenAI、Anthropic、DeepSeek 等顶尖模型',
    en: 'Includes top models from OpenAI, Anthropic, DeepSeek and more',
  },
  upgradeToPlus: { zh: '升级到 Plus', en: 'Upgrade to Plus' },
  linuxServer: { zh: 'Linux 云主机', en: 'Linux cloud server' },
  cloudServer: { zh: '云主机', en: 'Cloud server' },
  provisioning: { zh: '开通中', en: 'Setting up' },
  pendingMeta: {
    zh: '已付款，正在准备你的云主机，通常需要几分钟。就绪后这里会自动更新。',
    en: 'Paid — getting your cloud server ready. This usually takes a few minutes and updates here automatically.',
  },
  payFailed: { zh: '扣款失败', en: 'Payment failed' },
  pastDueStripe: {
    zh: '续费扣款没有成功，请在 {date} 前更新付款方式，否则云主机会停机。',
    en: 'Your renewal payment failed. Update your payment method by {date}, or your cloud server will stop.',
  },
  /** While it isn’t known until when. */
  pastDueStripeSoon: {
    zh: '续费扣款没有成功，请尽快更新付款方式，否则云主机会停机。',
    en: 'Your renewal payment failed. Update your payment method soon, or your cloud server will stop.',
  },
  pastDue: {
    zh: '续费扣款没有成功，请联系客服处理。',
    en: 'Your renewal payment failed. Please contact support.',
  },
  pastDueGrace: {
    zh: '续费扣款没有成功，{date} 前仍可使用，请联系客服处理。',
    en: 'Your renewal payment failed. You can keep using it until {date}. Please contact support.',
  },
  updatePayment: { zh: '更新付款方式', en: 'Update payment method' },
  manage: { zh: '管理', en: 'Manage' },
  regions: {
    zh: '{n} 个出口地区',
    en: '{n} egress regions',
  },
  plusIncludes: {
    zh: 'Plus 套餐包含云主机，以及 OpenAI、Anthropic、DeepSeek 等顶尖模型',
    en: 'Plus includes your cloud server and top models from OpenAI, Anthropic, DeepSeek and more',
  },
  offerTitle: {
    zh: '独立 IP 云主机 + 顶尖 Agent 调用',
    en: 'Dedicated IP cloud + top agent usage',
  },
  offerAria: {
    zh: '升级到 Plus · 独立 IP 云主机 + 顶尖 Agent 调用',
    en: 'Upgrade to Plus · dedicated IP cloud + top agent usage',
  },
  limitedOff: { zh: '限时 {off}', en: 'Limited-time {off}' },
  serverOnline: { zh: '云主机在线', en: 'Cloud server online' },
  renewsShort: { zh: '{end} 续费', en: 'renews {end}' },
  canceledShort: { zh: '已取消续订，{end} 到期', en: 'cancelled — ends {end}' },
  validShort: { zh: '{end} 到期', en: 'ends {end}' },
  renewTip: {
    zh: '每月自动扣款，可以随时取消，取消后本期到期前仍可使用。',
    en: 'Billed monthly. Cancel anytime and keep using it until the end of the current period.',
  },
  unavailable: { zh: '暂不可选', en: 'Unavailable' },
  waitingExternal: {
    zh: '付款页已在浏览器中打开。付款完成后这里会自动更新，不用回来点什么。',
    en: 'Checkout is open in your browser. This updates automatically once you’ve paid — nothing else to click.',
  },
  renewsMonthly: { zh: '自动续订，随时取消', en: 'Renews monthly, cancel anytime' },
  renewInfo: { zh: '续订说明', en: 'About renewal' },
  cancel: { zh: '取消', en: 'Cancel' },
  openingCheckout: { zh: '前往支付…', en: 'Opening checkout…' },
  subscribe: { zh: '订阅', en: 'Subscribe' },
  loadingPlans: { zh: '正在读取套餐…', en: 'Loading plans…' },
  noPlans: { zh: '暂时没有可订阅的套餐。', en: 'No plans are available right now.' },
  egressRegion: { zh: '出口地区', en: 'Egress region' },
  egressIp: { zh: '出口 IP', en: 'Egress IP' },
  egressInfo: { zh: '出口地区说明', en: 'About egress regions' },
  egressTip: {
    zh: 'Agent 上网时的出口 IP 所在地，影响访问速度和可访问的服务；开通后不能更改。',
    en: 'Where your agent’s egress IP lives. It affects speed and which services are reachable, and can’t be changed later.',
  },
  egressTipLatency: {
    zh: 'Agent 上网时的出口 IP 所在地，影响访问速度和可访问的服务；开通后不能更改。延迟为你当前网络的测速。',
    en: 'Where your agent’s egress IP lives. It affects speed and which services are reachable, and can’t be changed later. Latency is measured from your network.',
  },
  noRegions: {
    zh: '暂时没有可开通的地区，请稍后再试。',
    en: 'No regions are available right now. Try again later.',
  },
  allSoldOut: {
    zh: '所有地区都暂时售罄，请稍后再试。',
    en: 'All regions are sold out for now. Try again later.',
  },
  promo: { zh: '限时福利', en: 'Limited-time offer' },
  bonusTitle: { zh: '限时加赠', en: 'Limited-time bonus' },
  bonusInfo: { zh: '限时加赠说明', en: 'About the limited-time bonus' },
  bonusTip: {
    zh: '顶尖模型为 Plus 限时活动权益，活动期间订阅即可使用。可用模型及规则以官方公告为准。',
    en: 'Top models are a limited-time Plus perk, available to subscribers while the promotion runs. Models and terms are subject to official announcements.',
  },
  bonusLabel: { zh: '免费体验顶尖模型', en: 'Try top models free' },
  bonusSub: {
    zh: '限时活动权益 · 活动期间订阅即可使用',
    en: 'Limited-time perk · included while the promo runs',
  },
} satisfies Record<string, TextTemplate>;
