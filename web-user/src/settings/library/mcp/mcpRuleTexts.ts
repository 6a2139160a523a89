import type { TextPair } from '@qd/core/text.ts';

/** What is wrong with the configuration of a server, or with the file that holds it. */
export const mcpRuleTexts = {
  tooManyFiles: { zh: '一次最多选择 {n} 个文件。', en: 'Choose up to {n} files at a time.' },
  notJsonFile: {
    zh: '导入 MCP 请选择 JSON 配置文件。',
    en: 'Import a JSON configuration file for MCPs.',
  },
  emptyFile: { zh: '文件是空的，请换一个。', en: 'The file is empty. Choose a valid file.' },
  fileTooLarge: { zh: '文件不能超过 10 MB。', en: 'Files cannot exceed 10 MB.' },
  localOnly: {
    zh: '有的配置需要本机环境。请先选择对应的设备，再导入。',
    en: 'Some configurations require a local environment. Select the matching device before importing.',
  },
  exists: {
    zh: '「{name}」已存在，请换一项。',
    en: '“{name}” already exists. Choose a different item.',
  },
  plainSecret: {
    zh: 'MCP 配置里有明文密钥。请把它存为工作区密钥，再用 ${VARIABLE_NAME} 引用。',
    en: 'The MCP configuration contains a plaintext secret. Store it in workspace secrets and use a ${VARIABLE_NAME} reference.',
  },
  invalidJson: {
    zh: 'JSON 格式有误，请检查引号、逗号和括号。',
    en: 'Invalid JSON. Check quotes, commas and brackets.',
  },
  notObject: { zh: 'MCP JSON 应为一个配置对象。', en: 'MCP JSON must be a configuration object.' },
  noServers: {
    zh: 'mcpServers 里至少要有一个服务器配置。',
    en: 'mcpServers needs at least one server configuration.',
  },
  tooManyServers: { zh: '一次最多导入 {n} 个 MCP。', en: 'Import up to {n} MCPs at a time.' },
  urlOrCommand: {
    zh: '每个 MCP 需要填写 URL 或命令，只能二选一。',
    en: 'Each MCP needs either a URL or a command, not both.',
  },
  badArgs: { zh: 'MCP 的 args 应为字符串数组。', en: 'MCP args must be an array of strings.' },
  badMap: {
    zh: '{label} 应为对象，且值都是字符串。',
    en: '{label} must be an object with string values.',
  },
  badUrl: {
    zh: 'MCP 的 URL 无效，请填写完整的 http 或 https 地址。',
    en: 'Invalid MCP URL. Enter a full http or https address.',
  },
  badName: {
    zh: 'MCP 名称「{name}」不可用：只能用字母、数字、点、短横线和下划线，最多 64 个字符。',
    en: 'The MCP name “{name}” can’t be used: use letters, numbers, dots, dashes and underscores, up to 64 characters.',
  },
} satisfies Record<string, TextPair>;
