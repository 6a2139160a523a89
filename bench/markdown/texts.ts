const PARAGRAPHS = [
  '重试已经加好：**网络错误和 5xx** 会按退避时间自动重发，其他错误仍然立即返回。核心改动在 `src/net/upload-client.ts`，说明见[文档](https://example.com/parts)。',
  'Retries are in: **network errors and 5xx** are sent again after a pause that grows, while all *other* errors still come back at once. See `src/net/upload-client.ts` for the details.',
  '1. Raise the version\n2. Run `npm test`\n   - unit tests first\n   - then the rest\n3. 通知 https://github.com/tide/api/issues/7，然后合并',
  '| 调用方 | 之前 | 现在 |\n| --- | --- | ---: |\n| 头像上传 | 断线即失败 | 重试 3 次 |\n| 附件上传 | 从头再传 | 只传缺少的部分 |',
  '```ts\nfor (let attempt = 0; ; attempt++) {\n  const answer = await tryPut(part);\n  if (answer.ok) return answer;\n}\n```',
];

/** An answer of everything that answers hold. */
export function prose(length: number): string {
  let text = '';
  for (let part = 0; text.length < length; part += 1) {
    if (part % 6 === 0) text += `## Part ${part / 6 + 1}\n\n`;
    text += `${PARAGRAPHS[part % PARAGRAPHS.length]}\n\n`;
  }
  return text;
}

/** A file that an agent writes out. */
export function longCode(length: number): string {
  let text = 'Here is the file:\n\n```ts\n';
  for (let line = 1; text.length < length; line += 1) {
    text += line % 9 === 0 ? '\n' : `  const value${line} = await read(part, { at: ${line} });\n`;
  }
  return text;
}

/** Marks that nothing closes, behind a Chinese character: each makes a parser search to the end. */
export function hostileLine(length: number): string {
  return `中${'*a '.repeat(length / 3)}`;
}
