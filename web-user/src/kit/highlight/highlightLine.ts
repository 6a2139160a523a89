/** One line of highlighted code. The texts of its tokens, joined, give the line without its break. */
export type HighlightLine = HighlightToken[];

/** A text, its colours in the light and the dark theme, and the sum of its `TOKEN_STYLE` bits. */
export type HighlightToken =
  | [text: string]
  | [text: string, light: string | undefined, dark: string | undefined]
  | [text: string, light: string | undefined, dark: string | undefined, style: number];

export const TOKEN_STYLE = { italic: 1, bold: 2, underline: 4 } as const;

/** Longer code is highlighted, but neither the page nor the worker keeps the result. */
export const MAX_CACHED_CODE = 50_000;
