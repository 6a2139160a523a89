/*
 * Reads single fields of loosely typed parameters as text, integers or flags, and throws an
 * `INVALID_ARGUMENT` error naming the field when a value doesn't fit. An absent field gives
 * undefined, and null counts as absent.
 */
import { ServiceError, type Params } from './operation.ts';

/** Each reads one field, which may come from a query as text. What has another type is refused. */
export function readText(params: Params, name: string): string | undefined {
  const value = params[name] ?? undefined;
  if (value === undefined || typeof value === 'string') return value;
  throw invalid(name);
}

export function requireText(params: Params, name: string): string {
  const value = readText(params, name);
  // Empty text is refused here, though `readText` lets it through.
  if (!value) throw invalid(name);
  return value;
}

export function readInteger(params: Params, name: string): number | undefined {
  const value = params[name] ?? undefined;
  if (value === undefined) return undefined;
  // `Number('')` would be 0, so empty text stays text and is refused below. "30" becomes 30, while
  // "1.5" fails the integer check.
  const number = typeof value === 'string' && value !== '' ? Number(value) : value;
  if (Number.isSafeInteger(number)) return number as number;
  throw invalid(name);
}

export function readFlag(params: Params, name: string): boolean | undefined {
  const value = params[name] ?? undefined;
  if (value === undefined || typeof value === 'boolean') return value;
  if (value === 'true' || value === 'false') return value === 'true';
  throw invalid(name);
}

export function invalid(field: string): ServiceError {
  return new ServiceError('INVALID_ARGUMENT', undefined, { field });
}
