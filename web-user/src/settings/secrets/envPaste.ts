import { isAmount } from '@qd/core/redact.ts';
import { formatPair, type TextPair } from '@qd/core/text.ts';
import { tooCommonNote, tooCommonText } from '#app/secrets/index.ts';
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

interface PasteIssue extends PastedLine {
  /** Why the line can't be saved, in the current language. */
  reason: string;
}

const VALID_NAME = /^[A-Z_][A-Z0-9_]{0,63}$/;
const SENSITIVE_NAME = /KEY|TOKEN|SECRET|PASSWORD/i;
/** Also true of what can't be a name, but was meant as one. Base64 ends in "=" without a value. */
const ASSIGNMENT = /^\s*(export\s+)?[\w.-]+\s*=\s*(?!["']\s*$)[^=\s]/;
/** Behind a closing quote there is nothing but a remark. */
const QUOTED = /^(["'])([^]*?)\1(\s+#.*)?$/;
const KEY_BEGIN = /^["']?-----BEGIN /;
const WHOLE_KEY = /^-----BEGIN [^]*-----END /;

export function isSensitive(row: Pick<PastedValue, 'name' | 'value'>): boolean {
  return SENSITIVE_NAME.test(row.name) && !isAmount(row);
}

/** Names the secrets that commands would print for all to see. */
export function notePaste(text: string): TextPair | undefined {
  const common = parseEnvPaste(text).rows.filter(
    (row) => isSensitive(row) && tooCommonNote(row.value),
  );
  const names = common.map(({ name }) => name).join(', ');
  return names ? formatPair(texts.valueNote, { names, note: tooCommonText }) : undefined;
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
    const equals = first.indexOf('=');
    const typedName = first
      .slice(0, Math.max(equals, 0))
      .trim()
      .replace(/^export\s+/, '');
    const name = typedName.toUpperCase();
    const typedValue = raw.slice(raw.indexOf('=') + 1).trim();
    const value = QUOTED.exec(typedValue)?.[2] ?? typedValue;
    const earlier = lineByName.get(name);

    const refuse = (reason: string) => issues.push({ line, raw, reason });
    // The end of a key in base64 is no name either, and must not be shown as one.
    const isBase64 = value === '=' || (!value && isMixedCase(typedName));
    if (equals === -1 || isBase64) refuse(translate(texts.noEquals));
    else if (!VALID_NAME.test(name)) refuse(translate(texts.badName));
    else if (!value) refuse(translate(texts.noValue, { name }));
    else if (KEY_BEGIN.test(value) && !WHOLE_KEY.test(value)) refuse(translate(texts.cutKey));
    else if (earlier) refuse(translate(texts.duplicate, { name, line: earlier }));
    else {
      lineByName.set(name, line);
      rows.push({ line, raw, name, value });
    }
  }
  return { rows, issues };
}

/**
 * A value that opens a quote runs to the line that closes it, and a private key to its own end. When
 * another value begins before that, the quote belongs to the value itself, and the key is cut off.
 */
function lastLineOfValue(lines: readonly string[], first: number): number {
  const [, quote, value = ''] = /^(?:[^=]*=)?\s*(["'])?(.*)$/.exec(lines[first] ?? '') ?? [];
  const isKey = KEY_BEGIN.test(value);
  if (!quote && !isKey) return first;
  const end = quote ? new RegExp(`${quote}(\\s+#.*)?\\s*$`) : /-----END /;
  if (end.test(value) || (quote && value.replaceAll(/\\./g, '').includes(quote))) return first;

  let index = first + 1;
  for (; index < lines.length; index += 1) {
    const line = lines[index] ?? '';
    if (ASSIGNMENT.test(line)) break;
    // A certificate may bring along those that vouch for it.
    if (end.test(line) && (quote || !KEY_BEGIN.test(lines[index + 1] ?? ''))) return index;
  }
  return isKey ? index - 1 : first;
}

function isMixedCase(name: string): boolean {
  return name !== name.toLowerCase() && name !== name.toUpperCase();
}
