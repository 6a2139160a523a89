import type { PermissionMode } from '@qd/contracts/config.ts';
import type { TextPair } from '@qd/core/text.ts';

interface ModeTexts {
  name: TextPair;
  hint: TextPair;
  /** What it means on a device of the user's, where that is something else. */
  deviceHint?: TextPair;
}

export const permissionModeTexts: Record<PermissionMode, ModeTexts> = {
  ask: {
    name: { zh: '请求批准', en: 'Ask for approval' },
    hint: {
      zh: '修改环境外的文件或联网前，总是先问你',
      en: 'Always ask before editing outside the environment or using the internet',
    },
    deviceHint: {
      zh: '在你的设备上运行命令或修改文件前，总是先问你',
      en: 'Always ask before running commands or editing files on your device',
    },
  },
  auto: {
    name: { zh: '替我批准', en: 'Approve for me' },
    hint: {
      zh: '只在检测到可能不安全的操作时询问',
      en: 'Only ask for actions detected as potentially unsafe',
    },
  },
  full: {
    name: { zh: '完全访问', en: 'Full access' },
    hint: {
      zh: '在云端环境内不受限制地联网和访问所有文件',
      en: 'Unrestricted internet and file access inside the cloud environment',
    },
    deviceHint: {
      zh: '在你的设备上运行命令、修改文件都不再问你',
      en: 'Run commands and edit files on your device without asking',
    },
  },
};
