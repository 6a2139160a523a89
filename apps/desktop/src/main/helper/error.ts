import { isRecord } from '@qd/core/json.ts';

/**
 * A request that the local execution program refused or didn't answer. Only the message crosses to
 * the page, so it holds all that the page goes by: `CODE: text [reason=…]`.
 */
export class HelperError extends Error {
  override name = 'HelperError';
  readonly code: string;
  readonly details: unknown;

  constructor(code: string, message: string, details?: unknown) {
    const reason = isRecord(details) ? details.reason : undefined;
    const suffix = typeof reason === 'string' && reason ? ` [reason=${reason}]` : '';
    super(`${code}: ${message}${suffix}`);
    this.code = code;
    this.details = details;
  }
}

export const helperNotRunning = (): HelperError =>
  new HelperError('HELPER_UNAVAILABLE', 'helper 没有在运行');

export const helperExited = (): HelperError => new HelperError('HELPER_EXITED', 'helper 已退出');

/** What a log line says of a failure: as a rule its code. */
export function briefError(error: unknown): string {
  const { code, message } = isRecord(error) ? error : {};
  if (typeof code === 'string' && code) return code;
  return typeof message === 'string' ? message : String(error);
}
