import type { MachineResult } from '@qd/contracts/machineSocket.ts';
import { isMissing } from './realPath.ts';

type Failure = Pick<MachineResult, 'status' | 'error' | 'output'>;

/** Ends a tool call otherwise than with success. The agent reads the message. */
export class ToolFailure extends Error {
  override name = 'ToolFailure';
  readonly result: Failure;

  constructor(result: Failure) {
    super(result.error?.message ?? result.status);
    this.result = result;
  }
}

export function failed(code: string, message: string): ToolFailure {
  return new ToolFailure({ status: 'failed', error: { code, message } });
}

export function denied(code: string, message: string): ToolFailure {
  return new ToolFailure({ status: 'denied', error: { code, message } });
}

const SYSTEM_CODES: Readonly<Record<string, string>> = {
  EACCES: 'permission_denied',
  EPERM: 'permission_denied',
  EROFS: 'permission_denied',
  ELOOP: 'permission_denied',
  EISDIR: 'is_folder',
  ENOSPC: 'disk_full',
};

export function resultOf(error: unknown): Failure {
  if (error instanceof ToolFailure) return error.result;
  const { code = '', message } = error as NodeJS.ErrnoException;
  const known = isMissing(error) ? 'not_found' : SYSTEM_CODES[code];
  return { status: 'failed', error: { code: known ?? 'internal', message } };
}
