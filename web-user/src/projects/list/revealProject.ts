import type { Project } from '@qd/contracts/project.ts';
import type { LocalProjectsPort } from '@qd/core/platform/ports.ts';
import type { TextPair } from '@qd/core/text.ts';
import type { PlatformTerms } from '#app/platformHooks.ts';

const texts = {
  noRecord: {
    zh: '这台电脑上没有记下这个项目的文件夹',
    en: 'This computer has no folder on record for this project.',
  },
  missing: {
    zh: '找不到这个项目的文件夹，可能已被移动或删除',
    en: 'Couldn’t find this project’s folder. It may have been moved or deleted.',
  },
} satisfies Record<string, TextPair>;

/** By what the system calls its file manager. */
export const revealTexts = {
  finder: {
    label: { zh: '在访达中显示', en: 'Reveal in Finder' },
    failed: { zh: '无法在访达中显示，请重试', en: 'Couldn’t reveal it in Finder. Try again.' },
  },
  explorer: {
    label: { zh: '在文件资源管理器中显示', en: 'Reveal in File Explorer' },
    failed: {
      zh: '无法在文件资源管理器中显示，请重试',
      en: 'Couldn’t reveal it in File Explorer. Try again.',
    },
  },
} satisfies Record<PlatformTerms['fileManager'], Record<string, TextPair>>;

/** Whether this computer can show the project's folder. */
export function canRevealProject(
  port: LocalProjectsPort | undefined,
  { run_location }: Pick<Project, 'run_location'>,
  isHere: boolean,
): boolean {
  return port !== undefined && run_location === 'local' && isHere;
}

/** Why the folder couldn't be shown. The host's errors reach the page as text alone. */
export function revealErrorText(
  error: unknown,
  fileManager: PlatformTerms['fileManager'],
): TextPair {
  const message = error instanceof Error ? error.message : '';
  if (message.includes('NOT_FOUND')) return texts.noRecord;
  if (/FOLDER_UNREADABLE|INVALID_ARGUMENT/.test(message)) return texts.missing;
  return revealTexts[fileManager].failed;
}
