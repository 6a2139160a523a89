import { lookUp } from '@qd/core/lookUp.ts';
import { knownHelperErrorText, parseHelperError } from '#app/helperErrors.ts';
import { translate } from '#kit/text/language.ts';
import { handoffCodeTexts, handoffTexts as texts } from './handoffTexts.ts';

/** What the user reads of a chat that couldn't move, in the current language. */
export function handoffErrorText(code?: string, message = ''): string {
  if (code === 'CONFLICT' && message.includes('exec_on_other_machine')) {
    return translate(texts.otherMachine);
  }
  const text = lookUp(handoffCodeTexts, code);
  if (text) return translate(text);

  if (message) console.warn('[helper] 切换运行位置失败', code, message);
  // A failed move tells its reason as the whole message.
  const word = /^[a-z][a-z0-9_]*$/.exec(message)?.[0];
  const reason = knownHelperErrorText({
    code,
    reason: parseHelperError({ message }).reason ?? word,
  });
  return reason === undefined ? translate(texts.failed) : translate(texts.failedWhy, { reason });
}
