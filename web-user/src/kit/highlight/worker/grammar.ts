import {
  createHighlighterCoreSync,
  type GrammarState,
  type HighlighterCore,
  type ThemedTokenWithVariants,
} from 'shiki/core';
import { createJavaScriptRegexEngine } from 'shiki/engine/javascript';
import { bundledLanguages, type BundledLanguage } from 'shiki/langs';
import githubDark from 'shiki/themes/github-dark.mjs';
import githubLight from 'shiki/themes/github-light.mjs';
import { TOKEN_STYLE, type HighlightLine, type HighlightToken } from '../highlightLine.ts';

/** Longer lines stay plain: minified code takes seconds, and nobody reads it. */
const MAX_LINE_LENGTH = 500;
const ALL_STYLES = TOKEN_STYLE.italic | TOKEN_STYLE.bold | TOKEN_STYLE.underline;

export interface HighlightedText {
  lines: HighlightLine[];
  /** Where the grammar stands at the end of the text, for the text that follows. */
  endState: GrammarState | undefined;
}

export type Grammar = (text: string, startState?: GrammarState) => HighlightedText;

const THEMES = { light: 'github-light', dark: 'github-dark' } as const;

let highlighter: HighlighterCore | undefined;

/** Loads the grammar of a language on its first use. Nothing for an unknown name. */
export async function loadGrammar(name: string): Promise<Grammar | undefined> {
  const lang = name.toLowerCase();
  if (!isBundled(lang)) return undefined;

  // This engine runs the patterns as the platform's own. The page's policy allows no other.
  highlighter ??= createHighlighterCoreSync({
    themes: [githubLight, githubDark],
    langs: [],
    engine: createJavaScriptRegexEngine({ forgiving: true }),
  });
  const { loadLanguage, getTheme, codeToTokensWithThemes, getLastGrammarState } = highlighter;
  await loadLanguage(bundledLanguages[lang]);
  const textColors = { light: getTheme(THEMES.light).fg, dark: getTheme(THEMES.dark).fg };

  return (text, grammarState) => {
    const lines = codeToTokensWithThemes(text, {
      lang,
      themes: THEMES,
      tokenizeMaxLineLength: MAX_LINE_LENGTH,
      // With a limit, a slow first line would end within a comment, and colour all that follows.
      tokenizeTimeLimit: 0,
      grammarState,
    });
    return {
      lines: lines.map((tokens) => packLine(tokens, textColors)),
      endState: getLastGrammarState(lines),
    };
  };
}

function isBundled(lang: string): lang is BundledLanguage {
  return Object.hasOwn(bundledLanguages, lang);
}

/** Text in a theme's own text colour is plain: half of all code is, and it needs no element. */
function packLine(
  tokens: readonly ThemedTokenWithVariants[],
  textColors: { light: string; dark: string },
): HighlightLine {
  return tokens.map(({ content, variants: { light, dark } }): HighlightToken => {
    const lightColor = colorOf(light?.color, textColors.light);
    const darkColor = colorOf(dark?.color, textColors.dark);
    const style = Math.max(0, light?.fontStyle ?? 0) & ALL_STYLES;
    if (style) return [content, lightColor, darkColor, style];
    return lightColor || darkColor ? [content, lightColor, darkColor] : [content];
  });
}

function colorOf(color: string | undefined, textColor: string): string | undefined {
  const isPlain = !color || color.toLowerCase() === textColor.toLowerCase();
  return isPlain ? undefined : color;
}
