const TOKENS = /[A-Za-z0-9_\-./@#$%+=~·×→]+\s*|\s+|./gsu;
const PHRASE_END = /[，。、；：！？,.;:!?）」』\s]$/u;

export interface PhraseOptions {
  /** The most characters of a Chinese phrase. */
  size?: number;
  /** Every token becomes a phrase of its own. */
  en?: boolean;
}

/**
 * Cuts a text into the pieces in which it appears: Chinese in small groups that end at punctuation,
 * English words and code whole.
 */
export function splitPhrases(text: string, { size = 3, en = false }: PhraseOptions = {}): string[] {
  const phrases: string[] = [];
  let buffer = '';

  function emit(): void {
    if (buffer) phrases.push(buffer);
    buffer = '';
  }

  for (const token of text.match(TOKENS) ?? []) {
    const isWord = token.length > 1 && /^[!-~]/.test(token);
    if (en || isWord) {
      emit();
      phrases.push(token);
      continue;
    }
    buffer += token;
    if (buffer.length >= size || PHRASE_END.test(token)) emit();
  }
  emit();
  return phrases;
}
