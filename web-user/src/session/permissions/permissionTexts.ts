import type { TextPair } from '@qd/core/text.ts';

export const permissionPickerTexts = {
  button: { zh: '权限：{mode}', en: 'Permission: {mode}' },
  menu: { zh: '权限', en: 'Permissions' },
  question: { zh: '智能体的操作如何批准？', en: 'How should agent actions be approved?' },
  cloudDefault: { zh: '云主机默认', en: 'Cloud server default' },
  aboveLimit: { zh: '超出此设备的授权上限', en: 'Above this device’s permission limit' },
  aboveLimitTip: {
    zh: '这台设备的权限上限是「{mode}」，可在这台设备客户端的「机器与授权」里修改',
    en: 'This device’s permission limit is “{mode}”. Change it under Machines & access in the desktop app on that device',
  },
} satisfies Record<string, TextPair>;

/** Why a session's mode can't be changed. */
export const permissionLockTexts = {
  assistant: {
    zh: '系统助手的权限不可修改',
    en: 'The system assistant’s permission can’t be changed',
  },
  repair: { zh: '修复任务的权限不可修改', en: 'A repair task’s permission can’t be changed' },
  archived: { zh: '已归档的任务不能切换权限', en: 'Archived tasks can’t change permission' },
} satisfies Record<string, TextPair>;

/** The question comes up only for tasks that run on a device. */
export const fullAccessRiskTexts = {
  title: { zh: '开启完全访问？', en: 'Turn on full access?' },
  desc: {
    zh: '智能体将可以在执行这个任务的设备上运行命令、访问互联网，并创建和修改任何文件，过程中不再征求你的同意。包括但不限于：',
    en: 'The agent will be able to run commands, use the internet, and create and edit any file on the device that runs this task without asking you first. This includes, but isn’t limited to:',
  },
  files: { zh: '文件和文件夹', en: 'Files and folders' },
  filesText: {
    zh: '读取、创建、修改、上传或删除执行这个任务的设备上的任何文件',
    en: 'Read, create, modify, upload or delete any file on the device that runs this task',
  },
  commands: { zh: '终端命令', en: 'Terminal commands' },
  commandsText: {
    zh: '运行命令、安装软件、修改环境配置',
    en: 'Run commands, install software and change the environment setup',
  },
  internet: { zh: '互联网和已连接的服务', en: 'Internet and connected services' },
  internetText: {
    zh: '访问网站、发送数据，通过 GitHub 等连接器推送代码',
    en: 'Visit websites, send data, and push code through connectors like GitHub',
  },
  note: {
    zh: '这会带来敏感数据丢失或泄露、提示注入等风险，包括智能体可读取允许下发到这台设备的密钥（以环境变量注入，对话日志打码）。你可以随时关闭。',
    en: 'This comes with risks like loss or exposure of sensitive data and prompt injection, including the agent being able to read the secrets allowed on that device (injected as environment variables, masked in chat logs). You can turn it off any time.',
  },
} satisfies Record<string, TextPair>;

export const fullAccessIntroTexts = {
  title: { zh: '默认使用完全访问', en: 'Full access by default' },
  desc: {
    zh: '新任务默认是完全访问，让智能体能一口气把事情做完，不用你逐条点批准。',
    en: 'New tasks start with full access so the agent can finish the job in one go, without you approving each step.',
  },
  commands: {
    zh: '智能体可以直接执行命令、安装依赖，不再逐条请求你的批准。',
    en: 'The agent can run commands and install dependencies without asking you each time.',
  },
  files: {
    zh: '可以直接修改、创建或删除云端环境里的文件，也能访问互联网和已连接的服务。',
    en: 'It can edit, create or delete files in the cloud environment, and use the internet and connected services.',
  },
  secrets: {
    zh: '可以读取本项目的全部密钥（以环境变量注入，对话日志会打码）。',
    en: 'It can read all of this project’s secrets (injected as environment variables, masked in chat logs).',
  },
  deviceFiles: {
    zh: '可以直接修改、创建或删除你设备上的文件，也能访问互联网和已连接的服务。',
    en: 'It can edit, create or delete files on your device, and use the internet and connected services.',
  },
  deviceSecrets: {
    zh: '可以读取允许下发到这台设备的密钥（以环境变量注入，对话日志会打码）。',
    en: 'It can read the secrets allowed on that device (injected as environment variables, masked in chat logs).',
  },
  switchBack: {
    zh: '你可以随时在输入框左下角切换成“请求批准”或“替我批准”，这条说明只显示一次。',
    en: 'You can switch to “Ask for approval” or “Approve for me” at the bottom left of the composer any time. This note only shows once.',
  },
  start: { zh: '知道了，开始任务', en: 'Got it — start the task' },
} satisfies Record<string, TextPair>;
