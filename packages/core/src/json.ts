export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

export function textOrEmpty(value: unknown): string {
  return typeof value === 'string' ? value : '';
}

/** A record that comes either as it is or as JSON text. Anything else counts as an empty one. */
export function recordOf(value: unknown): Record<string, unknown> {
  const record = typeof value === 'string' ? parseJson(value) : value;
  return isRecord(record) ? record : {};
}

/** Undefined for a text that is no JSON, such as the plain text that agents also write. */
export function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
