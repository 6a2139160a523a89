import { translate } from '#kit/text/language.ts';
import { secretsTexts as texts } from './secretsTexts.ts';

interface PastedLine {
  /** Where it stands in the text, from 1. */
  line: number;
  /** As it was pasted. A value in quotes may run over several lines. */
  raw: string;
}

export interface PastedValue extends PastedLine {
  name: string;
  value: string;
}

export interface PasteIssue extends PastedLine {
  /** Why the line can't be saved, in the current language. */
  reason: string;
}

const VALID_NAME = /^[A-Z_][A-Z0-9_]{0,63}$/;
const SENSITIVE_NAME = /KEY|TOKEN|SECRET|PASSWORD/i;
/** Also true of what can't be a name, but was meant as one. Base64 ends in "=" without a value. */
const ASSIGNMENT = /^\s*(export\s+)?[\w.-]+\s*=\s*(?!["']\s*$)[^=\s]/;

export function isSensitiveName(name: string): boolean {
  return SENSITIVE_NAME.test(name);
}

/** Reads the lines of a `.env` file. */
export function parseEnvPaste(text: string): { rows: PastedValue[]; issues: PasteIssue[] } {
  const lines = text.split(/\r?\n/);
  const rows: PastedValue[] = [];
  const issues: PasteIssue[] = [];
  const lineByName = new Map<string, number>();

  for (let index = 0; index < lines.length; index += 1) {
    const line = index + 1;
    const first = (lines[index] ?? '').trim();
    if (!first || first.startsWith('#')) continue;

    const end = lastLineOfValue(lines, index);
    const raw = lines.slice(index, end + 1).join('\n');
    index = end;
    const equals = raw.indexOf('=');
    const name = raw
      .slice(0, Math.max(equals, 0))
      .trim()
      .replace(/^export\s+/, '')
      .toUpperCase();
    const value = withoutQuotes(raw.slice(equals + 1).trim());
    const earlier = lineByName.get(name);

    const refuse = (reason: string) => issues.push({ line, raw, reason });
    // The end of a key in base64 is no name either.
    if (equals === -1 || value === '=') refuse(translate(texts.noEquals));
    else if (!VALID_NAME.test(name)) refuse(translate(texts.badName));
    else if (!value) refuse(translate(texts.noValue, { name }));
    else if (earlier) refuse(translate(texts.duplicate, { name, line: earlier }));
    else {
      lineByName.set(name, line);
      rows.push({ line, raw, name, value });
    }
  }
  return { rows, issues };
}

/**
 * A value that opens a quote, such as a private key, runs to the line that ends with it. When
 * another value begins before that, the quote belongs to the value itself.
 */
function lastLineOfValue(lines: readonly string[], first: number): number {
  const opened = lines[first]?.match(/^[^=]*=\s*(["'])(.*)$/);
  if (!opened) return first;
  const [, quote = '', rest = ''] = opened;
  const isClosed = rest.trimEnd().endsWith(quote) || rest.replaceAll(/\\./g, '').includes(quote);
  if (isClosed) return first;

  for (let index = first + 1; index < lines.length; index += 1) {
    const line = lines[index] ?? '';
    if (ASSIGNMENT.test(line)) break;
    if (line.trimEnd().endsWith(quote)) return index;
  }
  return first;
}

function withoutQuotes(value: string): string {
  const [quote] = value;
  const isQuoted = value.length > 1 && (quote === '"' || quote === "'") && value.endsWith(quote);
  return isQuoted ? value.slice(1, -1) : value;
}
