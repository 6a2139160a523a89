import { isApiErrorCode, refusalReason } from '@qd/core/api/errors.ts';

/** The project's files are on a computer only, so the service knows nothing of them. */
export function isNotOnCloudError(error: unknown): boolean {
  return isApiErrorCode(error, 'CONFLICT') && refusalReason(error) === 'project_not_on_cloud';
}
