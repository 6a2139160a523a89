import type { TokenizerExtension } from 'marked';

/**
 * One tilde stays a character; it takes two to strike a text out. Otherwise `20~25 分钟，或 30~35 分钟`
 * would lose the numbers in its middle.
 */
export const singleTilde: TokenizerExtension = {
  name: 'singleTilde',
  level: 'inline',
  tokenizer: (source) =>
    source.startsWith('~') && !source.startsWith('~~')
      ? { type: 'text', raw: '~', text: '~' }
      : undefined,
};
