import { isRecord } from '@qd/core/json.ts';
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
    if (Array.isArray(value)) return value.map((item) => redact(item, name));
    if (!isRecord(value)) return value;
    return Object.fromEntries(Object.entries(value).map(([key, item]) => [key, redact(item, key)]));
  }

  return {
    redact: <Value>(value: Value): Value => redact(value) as Value,
    get hits() {
      return hits;
    },
  };
}

export type Redactor = ReturnType<typeof createRedactor>;
