import { isTooCommon } from '@qd/contracts/hiddenValues.ts';
import type { TextPair } from '@qd/core/text.ts';

export const tooCommonText: TextPair = {
  zh: '太常见，无法在命令输出中隐藏',
  en: 'Too common to be hidden in what commands print',
};

/** For the field of a secret that commands are handed. */
export function tooCommonNote(value: string): TextPair | undefined {
  return value !== '' && isTooCommon(value) ? tooCommonText : undefined;
}
