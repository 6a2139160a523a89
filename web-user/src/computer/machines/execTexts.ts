import type { TextPair } from '@qd/core/text.ts';

// Why an agent's tools can't run on a device.

/** Agents that run in the cloud and can run their tools on a device. */
const DEVICE_EXEC_HARNESSES: readonly string[] = ['claude_code', 'codex'];

const texts = {
  serverLacksIt: {
    zh: '所选 Agent 在这台云主机上暂不支持本机执行，请换回云主机或换用其他 Agent',
    en: 'The selected agent can’t run on your device from this cloud server yet. Switch back to the cloud server or choose another agent',
  },
  agentLacksIt: {
    zh: '所选 Agent 暂不支持在设备上执行，请换回云主机或换用其他 Agent',
    en: 'The selected agent can’t run on a device yet. Switch back to the cloud server or choose another agent',
  },
  localOnlyClaude: {
    zh: '这个项目只在本机，这台云主机暂不支持本机执行，请稍后再试或联系我们',
    en: 'This project is only on this computer, and this cloud server can’t run tasks on your device yet. Try again later or contact us',
  },
  localOnlyCodex: {
    zh: '这个项目只在本机，所选 Agent 在这台云主机上暂不能本机执行：请换用 Claude Code，或等这台云主机开放该 Agent 的本机执行',
    en: 'This project is only on this computer, and the selected agent can’t run on your device from this cloud server yet. Switch to Claude Code, or wait until this cloud server enables it',
  },
  localOnlyOther: {
    zh: '这个项目只在本机，所选 Agent 不支持在设备上执行，请换用 Claude Code',
    en: 'This project is only on this computer, and the selected agent can’t run on a device. Switch to Claude Code',
  },
} satisfies Record<string, TextPair>;

/** For an agent that can't, whatever the cloud server. */
export const harnessLacksExecText: TextPair = texts.agentLacksIt;

/** The agent can run its tools on a device. `localExec` is what the cloud server says about it. */
export function canExecOnDevice(harness: string, localExec: boolean | undefined): boolean {
  return DEVICE_EXEC_HARNESSES.includes(harness) && localExec !== false;
}

/** Nothing when the agent can, and without an agent. */
export function harnessExecText(
  harness: string | undefined,
  localExec: boolean | undefined,
): TextPair | undefined {
  if (!harness || canExecOnDevice(harness, localExec)) return undefined;
  return DEVICE_EXEC_HARNESSES.includes(harness) ? texts.serverLacksIt : texts.agentLacksIt;
}

/** The same for a project that no other machine has. */
export function localOnlyHarnessText(
  harness: string | undefined,
  localExec: boolean | undefined,
): TextPair | undefined {
  if (!harnessExecText(harness, localExec)) return undefined;
  switch (harness) {
    case 'claude_code':
      return texts.localOnlyClaude;
    case 'codex':
      return texts.localOnlyCodex;
    default:
      return texts.localOnlyOther;
  }
}
