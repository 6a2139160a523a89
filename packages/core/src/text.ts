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
  return typeof side === 'function' ? side(values) : fillPlaceholders(side, values);
}

export function fillPlaceholders(text: string, values: TextValues): string {
  return text.replace(/\{(\w+)\}/g, (placeholder, name: string) =>
    Object.hasOwn(values, name) ? String(values[name]) : placeholder,
  );
}

/** Both sides with their values filled in. Of a value that is a pair, each side takes its own. */
export function formatPair(
  pair: TextTemplate,
  values: Readonly<Record<string, string | number | TextPair>> = {},
): TextPair {
  const side = (language: Language): string => {
    const own = Object.entries(values).map(([name, value]) => [
      name,
      typeof value === 'object' ? value[language] : value,
    ]);
    return formatMessage(pair, language, Object.fromEntries(own) as TextValues);
  };
  return { zh: side('zh'), en: side('en') };
}

/** A sentence, such as why something failed, to be followed by a stop of its surroundings. */
export function withoutStop(sentence: string): string {
  return sentence.replace(/[.。]$/, '');
}

/** The first `maxLength` UTF-16 units of a text, without half a character at the end. */
export function cutText(text: string, maxLength: number): string {
  return text.slice(0, maxLength).replace(/[\uD800-\uDBFF]$/, '');
}

/** For sorting as the service does, whose times and ids are in order as texts. A missing one is first. */
export function compareTexts(a = '', b = ''): number {
  return a < b ? -1 : Number(a > b);
}
