export type Language = 'zh' | 'en';

/** A text that the user sees, in both languages. `{name}` stands for a value filled in later. */
export interface TextPair {
  readonly zh: string;
  readonly en: string;
}

export type TextValues = Readonly<Record<string, string | number>>;

type TextSide = string | ((values: TextValues) => string);

/** A pair with a side that needs more than filling in, such as a verb that agrees with a number. */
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
  return fillPlaceholders(language === 'en' ? withSingulars(side, values) : side, values);
}

/** The noun behind a number, with one word before it at most, as in `{n} more files`. */
const COUNTED = /(?<=\{(\w+)\} (?:[a-z-]+(?:[^s\s]|ss) )?)(?!needs)[a-z-]{2,}[^s\s]s\b/g;

/** English texts are written for several: “1 files” becomes “1 file”. */
function withSingulars(text: string, values: TextValues): string {
  if (!Object.values(values).some((value) => Number(value) === 1)) return text;
  return text.replace(COUNTED, (noun: string, name: string) => {
    const isOne = values[name] === 1 || (name === 'n' && values[name] === '1');
    return isOne ? singularOf(noun) : noun;
  });
}

function singularOf(noun: string): string {
  if (noun.endsWith('ies')) return `${noun.slice(0, -3)}y`;
  return noun.replace(/(?<=ch|sh|x)es$|s$/, '');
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
