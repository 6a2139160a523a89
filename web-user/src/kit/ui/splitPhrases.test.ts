import { expect, it } from 'vitest';
import { splitPhrases } from './splitPhrases.ts';

it.each([
  { text: '你好，世界', phrases: ['你好，', '世界'] },
  { text: '正在修改配置文件', phrases: ['正在修', '改配置', '文件'] },
  { text: 'open the file', phrases: ['open ', 'the ', 'file'] },
  { text: '运行 npm run check 即可。', phrases: ['运行 ', 'npm ', 'run ', 'check ', '即可。'] },
  { text: '好🎉', en: true, phrases: ['好', '🎉'] },
  { text: '', phrases: [] },
])('cuts "$text"', ({ text, en, phrases }) => {
  expect(splitPhrases(text, { en })).toEqual(phrases);
  expect(phrases.join('')).toBe(text);
});
