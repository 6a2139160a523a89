import type { TextPair } from '@qd/core/text.ts';
import { parseHelperError } from '#app/helperErrors.ts';
import { requestTexts } from '#app/requests/index.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { translate } from '#kit/text/language.ts';
import type { AccessResult } from './accessState.ts';

export const accessTexts = {
  question: {
    zh: 'Agent 需要访问这台电脑上的敏感位置。',
    en: 'Agent needs to access a sensitive location on this computer.',
  },
  helpCard: {
    zh: '只允许这一次访问，不更改机器授权范围。 {n} 秒后过期',
    en: 'Allow this access once, without changing machine permissions. Expires in {n}s',
  },
  helpDialog: {
    zh: '只允许这一次访问，不更改机器授权范围。{n} 秒后过期',
    en: 'Allow this access once, without changing machine permissions. Expires in {n}s',
  },
  answerFailed: { zh: '没有答复成功：{msg}', en: 'Couldn’t send your answer: {msg}' },
  needsShort: { zh: '需要你处理', en: 'Needs input' },
  thisTask: { zh: '这个任务', en: 'This task' },
  quoted: { zh: '「{name}」', en: '“{name}”' },
} satisfies Record<string, TextPair>;

export const resultTexts: Readonly<Record<AccessResult, TextPair>> = {
  allow: requestTexts.sensAllowed,
  deny: requestTexts.sensDenied,
  expired: requestTexts.sensExpired,
};

/** The host's own words for a request that it no longer knows. They come without a code. */
const HOST_EXPIRED = [
  '这个确认请求已过期或不存在',
  'This request has expired or no longer exists.',
];

/** Why an answer didn't get through. Without words when the user took it back in the host's box. */
export function classifyAnswerError(error: unknown): { isExpired: boolean; text: string } {
  const { code, raw, text } = parseHelperError(error);
  if (code === 'CANCELLED') return { isExpired: false, text: '' };
  if (code === 'NOT_FOUND' || HOST_EXPIRED.some((words) => raw.includes(words))) {
    return { isExpired: true, text: '' };
  }
  const msg = text || translate(commonWords.tryAgain);
  return { isExpired: false, text: translate(accessTexts.answerFailed, { msg }) };
}
