import type { TextTemplate } from '@qd/core/text.ts';
import { pluralWord, withBrand } from '#kit/text/brand.ts';

/** What the model sources say of themselves: their section, the sheet of own keys, the assistant's model. */
export const modelsTexts = withBrand({
  // Subscriptions
  subscriptions: { zh: '自带订阅', en: 'Your subscriptions' },
  aboutSubscriptions: { zh: '自带订阅说明', en: 'About your subscriptions' },
  addSubscription: { zh: '添加订阅账号', en: 'Add a subscription' },
  subscriptionsInfo: {
    zh: '接入你自己的订阅，模型用该账号的订阅额度运行；连接后按订阅类型默认使用对应的 Agent。同一家有多个账号时，各账号按名称在模型列表里分开显示，新任务默认用标了「默认」的那个；额度用完不会自动切换账号。',
    en: 'Connect your own subscriptions; models run on that account’s plan. Each subscription type uses its matching agent by default. With several accounts from one provider, each shows under its own name in the model list, and new tasks use the one marked “Default”. We never switch accounts on our own when one runs out.',
  },
  subscriptionsInfoBalance: {
    zh: '接入你自己的订阅，模型用该账号的订阅额度运行，不扣 {brand} 余额；连接后按订阅类型默认使用对应的 Agent。同一家有多个账号时，各账号按名称在模型列表里分开显示，新任务默认用标了「默认」的那个；额度用完不会自动切换账号。',
    en: 'Connect your own subscriptions; models run on that account’s plan instead of your {brand} balance. Each subscription type uses its matching agent by default. With several accounts from one provider, each shows under its own name in the model list, and new tasks use the one marked “Default”. We never switch accounts on our own when one runs out.',
  },

  // Own keys
  aboutByok: { zh: 'BYOK 说明', en: 'About BYOK' },
  byokInfo: {
    zh: '自带网关或模型厂商的 API Key（OpenAI 或 Anthropic 兼容接口）。',
    en: 'Bring API keys from gateways or model vendors (OpenAI- or Anthropic-compatible APIs).',
  },
  byokInfoBalance: {
    zh: '自带网关或模型厂商的 API Key（OpenAI 或 Anthropic 兼容接口），不扣 {brand} 余额。',
    en: 'Bring API keys from gateways or model vendors (OpenAI- or Anthropic-compatible APIs); your {brand} balance isn’t used.',
  },
  addKey: { zh: '添加 API Key', en: 'Add API key' },
  keysFull: { zh: '最多添加 {n} 把 Key', en: 'Up to {n} keys' },
  noKeys: { zh: '还没有 API Key', en: 'No API keys yet' },
  addKeyHere: { zh: '点右上角的「+」添加。', en: 'Click “+” at the top right to add one.' },
  noModelsSelected: { zh: '未选择模型', en: 'No models selected' },
  modelCount: { zh: '{n} 个模型', en: '{n} models' },
  listSeparator: { zh: '、', en: ', ' },
  privateAddress: {
    zh: '地址在内网：云主机上运行时连不上，只在本地项目里可用',
    en: 'Private address: unreachable on a cloud server, works only in local projects',
  },
  editKey: { zh: '编辑 {name}', en: 'Edit {name}' },
  deleteKey: { zh: '删除 {name}', en: 'Delete {name}' },
  keyAdded: { zh: '已添加 API Key', en: 'API key added' },
  keySaved: { zh: '已保存 API Key', en: 'API key saved' },
  keyDeleted: { zh: '已删除 {name}', en: '{name} deleted' },
  keyNotDeleted: { zh: '删除失败：{err}', en: 'Couldn’t delete: {err}' },

  // The models of the plan and the balance
  defaultsRestored: { zh: '已恢复默认模型', en: 'Default models restored' },
  ownModelsSaved: { zh: '已保存我的模型', en: 'Your models were saved' },
  recommendedRestored: { zh: '已恢复推荐模型', en: 'Recommended models restored' },
  balanceSourceOff: {
    zh: '当前账户已不提供 {brand} 余额这一模型来源，请改用其他模型来源',
    en: '{brand} balance is no longer available as a model source for this account. Choose another model source.',
  },

  // The sheet of a key
  editKeyTitle: { zh: '编辑 API Key', en: 'Edit API key' },
  keySheetDesc: {
    zh: 'Key 加密保存在服务端，之后只显示打码值。',
    en: 'Keys are encrypted on the server; afterwards only a masked value is shown.',
  },
  provider: { zh: '服务商', en: 'Provider' },
  customProvider: { zh: '自定义', en: 'Custom' },
  findProvider: {
    zh: '搜索或选择服务商，如 {brand}、OpenRouter',
    en: 'Search or pick, e.g. {brand}, OpenRouter',
  },
  providerFixed: {
    zh: '已有配置的服务商不能更改',
    en: 'The provider of a saved key can’t be changed',
  },
  providerList: { zh: '服务商列表', en: 'Providers' },
  gateways: { zh: '网关', en: 'Gateways' },
  vendors: { zh: '模型厂商', en: 'Model vendors' },
  ownAddress: { zh: '填写自己的 Base URL', en: 'Your own Base URL' },
  openaiFormat: { zh: 'OpenAI 兼容', en: 'OpenAI compatible' },
  anthropicFormat: { zh: 'Anthropic 兼容', en: 'Anthropic compatible' },
  editAddress: { zh: '修改', en: 'Edit' },
  privateAddressHint: {
    zh: '云主机上运行时不能使用内网地址（如 10.x、192.168.x），这类地址只在本地项目里可用。',
    en: 'Private network addresses (such as 10.x or 192.168.x) can’t be reached when running on a cloud server; they only work in local projects.',
  },
  format: { zh: '接口格式', en: 'API format' },
  formatHint: {
    zh: 'Claude Code 需要 Anthropic 兼容接口，Codex 需要 OpenAI 兼容接口。',
    en: 'Claude Code needs an Anthropic-compatible API; Codex needs an OpenAI-compatible one.',
  },
  keepKey: {
    zh: '{masked} · 留空则保持原值',
    en: '{masked} · Leave empty to keep the current value',
  },
  keyName: { zh: '名称（可选）', en: 'Name (optional)' },
  keyNameHint: {
    zh: '如 公司 OpenRouter；不填则显示“厂商名 ··后四位”',
    en: 'e.g. Work OpenRouter; defaults to “Vendor ··last 4”',
  },

  // The models of a key
  models: { zh: '模型', en: 'Model' },
  selectedBefore: { zh: '已选 ', en: '' },
  selectedAfter: {
    zh: ' 个模型',
    en: ({ n = 0 }) => ` ${pluralWord(n, 'model', 'models')} selected`,
  },
  loadingModels: { zh: '正在获取模型…', en: 'Loading models…' },
  modelsFailed: { zh: '获取模型失败：', en: 'Couldn’t load models: ' },
  typeInstead: {
    zh: '，也可手动输入模型名添加',
    en: '. You can also type a model name to add it.',
  },
  foundModels: { zh: '获取到 {n} 个 · 已选 {m} 个', en: '{n} found · {m} selected' },
  selectedModels: { zh: '已选 {n} 个', en: '{n} selected' },
  tooManyModels: { zh: '最多选 {n} 个模型', en: 'Select up to {n} models' },
  modelNameTooLong: { zh: '模型名最长 {n} 个字符', en: 'Model names can be up to {n} characters' },
  noneFound: {
    zh: '没有获取到模型，可以输入模型 ID 添加',
    en: 'No models found. Type a model ID to add one.',
  },
  modelsAfterKey: {
    zh: '填好 API Key 后自动获取模型，也可以输入模型 ID 添加',
    en: 'Models load once you enter an API key. You can also type a model ID to add one.',
  },
  providerFirst: { zh: '先选择服务商', en: 'Choose a provider first' },

  // Choosing models
  allModels: { zh: '全部模型', en: 'All models' },
  fetching: { zh: '获取中…', en: 'Loading…' },
  findModelLabel: { zh: '搜索模型或输入名称', en: 'Search models or enter a name' },
  findModel: { zh: '搜索或输入模型 ID', en: 'Search or enter model ID' },
  modelList: { zh: '模型列表', en: 'Models' },
  recommended: { zh: '推荐', en: 'Recommended' },
  recommendedModel: { zh: '推荐模型', en: 'Recommended model' },
  addModel: { zh: '添加「{name}」', en: 'Add “{name}”' },
  moreModels: { zh: '还有 {n} 个，继续输入缩小范围', en: '{n} more — keep typing to narrow down' },
  noMatches: { zh: '没有匹配的模型', en: 'No matching models' },
  added: { zh: '已添加', en: 'Added' },
  addedModels: { zh: '已添加的模型', en: 'Added models' },
  removeModel: { zh: '移除 {name}', en: 'Remove {name}' },
  noneAdded: { zh: '尚未添加模型', en: 'No models added' },

  // The model that does background work
  assistant: { zh: 'AI 助理', en: 'AI assistant' },
  aboutAssistant: { zh: 'AI 助理说明', en: 'About the AI assistant' },
  assistantInfo: {
    zh: '在对话之外处理后台任务，如处理合并冲突、跨对话整理上下文。默认选用低成本、低延迟的模型，通常无需修改。',
    en: 'Handles background tasks outside chats, such as resolving merge conflicts and carrying context across chats. Defaults to a low-cost, low-latency model; usually no change needed.',
  },
  change: { zh: '修改', en: 'Change' },
  changeAssistant: { zh: '更换 AI 助理使用的模型', en: 'Change the AI assistant’s model' },
  assistantMenu: { zh: 'AI 助理模型', en: 'AI assistant model' },
  assistantPending: { zh: '正在获取…', en: 'Fetching…' },
  assistantAfterKey: { zh: '填好 API Key 后自动选择', en: 'Picked once the key is in' },
  assistantIs: { zh: 'AI 助理 · {name}', en: 'AI assistant · {name}' },
  assistantNoKeyModels: {
    zh: '自动 · 未勾选模型（不会用这把 Key）',
    en: 'Auto · No models selected (this key won’t be used)',
  },
  assistantNoModels: { zh: '自动 · 暂无可用模型', en: 'Auto · No models available' },
  noChoices: { zh: '暂无可选模型', en: 'No models to choose from' },
  assistantChanged: { zh: 'AI 助理已改用 {name}', en: 'AI assistant now uses {name}' },

  // Failures
  opFailed: { zh: '操作失败：{err}', en: 'Something went wrong: {err}' },
  changedElsewhere: {
    zh: '配置刚被其他地方修改，已刷新，请重试',
    en: 'Settings just changed elsewhere and were refreshed. Try again.',
  },
} satisfies Record<string, TextTemplate>);
