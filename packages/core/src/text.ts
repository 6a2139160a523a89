export type Language = 'zh' | 'en';

/** A text that the user sees, in both languages. `{name}` stands for a value filled in later. */
export interface TextPair {
  readonly zh: string;
  readonly en: string;
}

export type TextValues = Readonly<Record<string, string | number>>;

type TextSide = string | ((values: TextValues) => string);

/** A pair with a side that needs more than filling in, such as an English plural. */
export interface TextTemplate {
  readonly zh: TextSide;
  readonly en: TextSide;
}

/** One side of a pair with its values filled in. A name without a value stays as it is. */
export function formatMessage(
  pair: TextTemplate,
  language: Language,
  values: TextValues = {},
): string {
  const side = pair[language];
  if (typeof side === 'function') return side(values);
  return side.replace(/\{(\w+)\}/g, (placeholder, name: string) =>
    Object.hasOwn(values, name) ? String(values[name]) : placeholder,
  );
}

/** Both sides with the same values filled in. */
export function formatPair(pair: TextTemplate, values: TextValues = {}): TextPair {
  return { zh: formatMessage(pair, 'zh', values), en: formatMessage(pair, 'en', values) };
}
