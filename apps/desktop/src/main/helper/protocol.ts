import type { HelperEvent } from '@qd/core/ipc/records.ts';
import { isRecord, parseJson } from '@qd/core/json.ts';
import type { HelperParams } from '../localServices.ts';
import { HelperError } from './error.ts';

/**
 * What the host and the local execution program say to each other: JSON, one value a line, over the
 * program's standard input and output.
 */
export type HelperLine =
  | { kind: 'event'; event: HelperEvent }
  | { kind: 'answer'; id: number; result: unknown }
  | { kind: 'failure'; id: number; error: HelperError }
  /** Such as what a library prints. */
  | { kind: 'noise' }
  | { kind: 'other' };

/** What a program learns first. */
export interface HelperInitParams {
  /** Where it keeps what is its own. */
  data_dir: string;
  client_device_id: string;
  device_name: string;
  client_version: string;
  platform: 'windows' | 'macos' | 'linux';
  kelvane_base: string;
}

export function requestLine(id: number, method: string, params?: HelperParams): string {
  return `${JSON.stringify({ id, method, params })}\n`;
}

export function readLine(line: string): HelperLine {
  const value = parseJson(line);
  if (value === undefined) return { kind: 'noise' };
  if (!isRecord(value)) return { kind: 'other' };

  const { event, data = null, id, result = null, error } = value;
  if (typeof event === 'string') return { kind: 'event', event: { type: event, data } };
  if (typeof id !== 'number') return { kind: 'other' };
  return error ? { kind: 'failure', id, error: errorOf(error) } : { kind: 'answer', id, result };
}

function errorOf(error: unknown): HelperError {
  const { code, message, details } = isRecord(error) ? error : {};
  return new HelperError(
    typeof code === 'string' ? code : 'HELPER_ERROR',
    typeof message === 'string' ? message : '',
    details,
  );
}
