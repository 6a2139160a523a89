import type { TokenizerExtension } from 'marked';

const START = /^(?:https?:\/\/|ftp:\/\/|www\.)/i;
const WIDE_MARK = /[，。、；：！？（）《》「」【】]/;
const END = new RegExp(`[\\s<]|${WIDE_MARK.source}`);

/** Ends a bare address at a full-width mark: Chinese text goes on behind it without a blank. */
export const bareUrl: TokenizerExtension = {
  name: 'bareUrl',
  level: 'inline',
  // Stands before the parser's own rule instead of replacing it: without that one, the parser looks for
  // e-mail addresses at every step.
  tokenizer(source) {
    if (this.lexer.state.inLink || !START.test(source)) return undefined;
    const end = source.search(END);
    if (!WIDE_MARK.test(source.charAt(end))) return undefined;
    return this.lexer.tokenizer.url(source.slice(0, end));
  },
};
