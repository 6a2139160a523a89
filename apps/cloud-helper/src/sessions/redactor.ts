import { isRecord, textOrEmpty } from '@qd/core/json.ts';
import { isSecretName, redactSecrets } from '@qd/core/redact.ts';

/** Takes secrets out of all texts in a value, at any depth, and counts the texts that held some. */
export function createRedactor() {
  let hits = 0;

  function redactText(text: string, name = ''): string {
    const redacted = isSecretName(name) && text !== '' ? '***' : redactSecrets(text);
    if (redacted !== text) hits += 1;
    return redacted;
  }

  /** `name`: that of the field which holds the value. */
  function redact(value: unknown, name?: string): unknown {
    if (typeof value === 'string') return redactText(value, name);
    if (Array.isArray(value)) {
      return value.map((item, index) => redact(item, optionIn(value[index - 1]) ?? name));
    }
    if (!isRecord(value)) return value;
    // A variable may stand in two fields.
    const variable = textOrEmpty(value.name ?? value.key);
    const fields = Object.entries(value).map(([key, item]) => [
      key,
      redact(item, key === 'value' ? variable : key),
    ]);
    return Object.fromEntries(fields);
  }

  return {
    redact: <Value>(value: Value): Value => redact(value) as Value,
    get hits() {
      return hits;
    },
  };
}

/** The words of a command may stand apart, as in `["--token", "abc"]`. */
function optionIn(word: unknown): string | undefined {
  return typeof word === 'string' && word.startsWith('--') ? word : undefined;
}

export type Redactor = ReturnType<typeof createRedactor>;
