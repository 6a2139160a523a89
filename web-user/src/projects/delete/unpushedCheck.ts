import type { UnpushedChanges } from '@qd/contracts/project.ts';
import type { ApiClient } from '@qd/core/api/client.ts';
import { ApiError } from '@qd/core/api/errors.ts';
import { uiErrorText } from '#app/services/errorText.ts';
import type { Translate } from '#kit/text/useT.ts';
import { isNotOnCloudError } from '../isNotOnCloudError.ts';
import { deleteTexts as texts } from './deleteTexts.ts';

/** What the service knows of work that only the project's copy in the cloud has. `local`: no copy. */
export async function checkUnpushed(
  call: ApiClient['call'],
  projectId: string,
): Promise<UnpushedChanges | 'local'> {
  try {
    return await call('project.GetUnpushedChanges', { project_id: projectId });
  } catch (error) {
    if (isNotOnCloudError(error)) return 'local';
    throw error;
  }
}

/** Why nobody knows whether something would be lost. */
export function unpushedCheckErrorText(error: unknown, t: Translate): string {
  return error instanceof ApiError && error.code === 'ENV_NOT_READY'
    ? t(texts.checkNoServer)
    : t(texts.checkFailed, { error: uiErrorText(error) });
}
