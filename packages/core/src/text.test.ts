import { expect, it } from 'vitest';
import { formatMessage, type Language } from './text.ts';

const failed = { zh: '答复失败：{error}，可重试', en: 'Reply failed: {error}. You can retry.' };
const saved = { zh: '已保存 {error}', en: 'Saved {error}' };

it.each<[Language, typeof failed, string, string]>([
  ['en', failed, 'Try again shortly.', 'Reply failed: Try again shortly. You can retry.'],
  ['en', failed, 'No connection', 'Reply failed: No connection. You can retry.'],
  ['zh', failed, '请稍后重试。', '答复失败：请稍后重试，可重试'],
  ['en', saved, 'notes.', 'Saved notes.'],
  ['zh', saved, '笔记。', '已保存 笔记。'],
])('ends a sentence within another once (%s, %o, %s)', (language, pair, error, message) => {
  expect(formatMessage(pair, language, { error })).toBe(message);
});
