import { LOCAL_TOOL_PREFIX } from '@qd/core/domain/subagents/toolName.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import type { TextPair } from '@qd/core/text.ts';

// Tools that act on the user's own computer. There the cards say what would happen, not which tool.

interface DeviceAction {
  prompt: TextPair;
  name: TextPair;
}

const SEARCH: DeviceAction = {
  prompt: { zh: '允许在你的设备上搜索文件吗？', en: 'Allow searching files on your device?' },
  name: { zh: '搜索文件', en: 'Search files' },
};

const OTHER: DeviceAction = {
  prompt: { zh: '允许在你的设备上执行这项操作吗？', en: 'Allow this action on your device?' },
  name: { zh: '设备上的操作', en: 'Device action' },
};

const ACTIONS: Readonly<Record<string, DeviceAction>> = {
  exec: {
    prompt: { zh: '允许在你的设备上运行命令吗？', en: 'Allow running a command on your device?' },
    name: { zh: '运行命令', en: 'Run command' },
  },
  read: {
    prompt: { zh: '允许读取你设备上的文件吗？', en: 'Allow reading a file on your device?' },
    name: { zh: '读取文件', en: 'Read file' },
  },
  write: {
    prompt: { zh: '允许在你的设备上写入文件吗？', en: 'Allow writing a file on your device?' },
    name: { zh: '写入文件', en: 'Write file' },
  },
  edit: {
    prompt: { zh: '允许修改你设备上的文件吗？', en: 'Allow editing a file on your device?' },
    name: { zh: '修改文件', en: 'Edit file' },
  },
  glob: SEARCH,
  grep: SEARCH,
  bash_output: {
    prompt: {
      zh: '允许读取你设备上后台命令的输出吗？',
      en: 'Allow reading background command output on your device?',
    },
    name: { zh: '读取命令输出', en: 'Read command output' },
  },
  kill_shell: {
    prompt: {
      zh: '允许停止你设备上的后台命令吗？',
      en: 'Allow stopping a background command on your device?',
    },
    name: { zh: '停止后台命令', en: 'Stop background command' },
  },
};

export function localDevicePrompt(tool: string): TextPair | undefined {
  return actionOf(tool)?.prompt;
}

/** What a tool is called where it acts on the user's computer. Others keep their name. */
export function localDeviceActionName(tool: string): TextPair {
  return actionOf(tool)?.name ?? { zh: tool, en: tool };
}

function actionOf(tool: string): DeviceAction | undefined {
  if (!tool.startsWith(LOCAL_TOOL_PREFIX)) return undefined;
  return lookUp(ACTIONS, tool.slice(LOCAL_TOOL_PREFIX.length).toLowerCase()) ?? OTHER;
}
