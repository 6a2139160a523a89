import { lookUp } from '@qd/core/lookUp.ts';
import type { TextPair } from '@qd/core/text.ts';
import { translate } from '#kit/text/language.ts';
import { parseHelperError } from './helperErrors.ts';

const notAllowed: TextPair = {
  zh: '未授权，不会在这台电脑上运行这个项目',
  en: 'Not allowed — this project won’t run on this computer',
};
const notReady: TextPair = {
  zh: '本机运行服务没有就绪，请稍后重试',
  en: 'The local service isn’t ready. Try again shortly',
};

/** A start that fails with one of these codes has run nothing on this computer. */
const localRunErrorTexts: Readonly<Record<string, TextPair>> = {
  CANCELLED: {
    zh: '已取消，没有在这台电脑上运行',
    en: 'Cancelled — nothing ran on this computer',
  },
  FOLDER_NOT_AUTHORIZED: notAllowed,
  NO_SYNC_FOLDER: notAllowed,
  SYNC_FOLDER_MISSING: notAllowed,
  HARNESS_NOT_INSTALLED: {
    zh: '这台电脑没有安装所选的 Harness',
    en: 'The selected harness isn’t installed on this computer',
  },
  HARNESS_OLD: {
    zh: '这台电脑上的 Harness 版本过旧，需要升级',
    en: 'The harness on this computer needs an update',
  },
  HARNESS_NOT_HOSTABLE: {
    zh: '所选的 Harness 只能在云主机上运行',
    en: 'The selected harness runs only on a cloud server',
  },
  HARNESS_CHOICE_NEEDED: {
    zh: '还没有选在这台电脑上用哪个 Harness',
    en: 'No harness chosen for this computer yet',
  },
  ENTITLEMENT_REQUIRED: {
    zh: '当前账号还不能在本机运行',
    en: 'This account can’t run tasks on this computer yet',
  },
  HELPER_UNAVAILABLE: notReady,
  HELPER_NOT_READY: notReady,
};

/** Why a task certainly didn't start on this computer. Null when it may have. */
export function localRunErrorText(error: unknown): string | null {
  const text = localRunCodeText(parseHelperError(error).code);
  return text ? translate(text) : null;
}

export function localRunCodeText(code: string | undefined): TextPair | undefined {
  return lookUp(localRunErrorTexts, code);
}
