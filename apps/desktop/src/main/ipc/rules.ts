/*
 * Builds tests for values that come from a page, each answering null or a message. Simple tests
 * pair a yes-or-no check with one fixed text. Tests of records run a test for each field and put
 * the field's name before its message, so nested records yield a path of names.
 */
import { isRecord } from '@qd/core/json.ts';

/** Tests one value that comes from a page: null when it is acceptable, else what it should be. */
export type Rule = (value: unknown) => string | null;

export function rule(accepts: (value: unknown) => boolean, message: string): Rule {
  return (value) => (accepts(value) ? null : message);
}

export const bool = rule((value) => typeof value === 'boolean', '应为布尔值');

export function oneOf(...texts: string[]): Rule {
  return rule(
    (value) => typeof value === 'string' && texts.includes(value),
    `应为 ${texts.join(' / ')} 之一`,
  );
}

export function list(
  maxLength: number,
  acceptsItem: (item: unknown) => boolean,
  message: string,
): Rule {
  // The length is tested first, so an overlong array is never walked. The arrow passes the item
  // alone: `every` would also hand over the index, which a check with an optional second parameter
  // would take for it.
  const accepts = (value: unknown): boolean =>
    Array.isArray(value) && value.length <= maxLength && value.every((item) => acceptsItem(item));
  return rule(accepts, message);
}

/** A record with these fields and no others. */
export function shape(fields: Readonly<Record<string, Rule>>): Rule {
  return (value) => fieldsOk(value, fields);
}

export function fieldsOk(value: unknown, fields: Readonly<Record<string, Rule>>): string | null {
  if (!isRecord(value)) return '应为对象';
  // Unknown names are reported before any known field is tested.
  const extra = Object.keys(value).find((name) => !Object.hasOwn(fields, name));
  if (extra !== undefined) return `多余的字段 ${extra}`;

  for (const [name, test] of Object.entries(fields)) {
    // An inherited value counts as absent, so the field's own test decides whether it may be
    // missing.
    const message = test(Object.hasOwn(value, name) ? value[name] : undefined);
    if (message !== null) return `${name}：${message}`;
  }
  return null;
}

export function isText(value: unknown, minLength: number, maxLength: number): value is string {
  return typeof value === 'string' && value.length >= minLength && value.length <= maxLength;
}

export function isWhole(value: unknown, min: number, max: number): boolean {
  // NaN, infinities, fractions and numeric strings already fail the first test, so the casts hold.
  return Number.isSafeInteger(value) && (value as number) >= min && (value as number) <= max;
}
