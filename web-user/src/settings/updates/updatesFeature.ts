import type { Feature } from '#app/feature.ts';
import { disposeUpdateController } from './updateAccess.ts';
import { UpdateNotices } from './UpdateNotices.tsx';

/** Follows the app's own updates from the start on. */
export const updatesFeature: Feature = {
  name: 'updates',
  register: disposeUpdateController,
  ShellInner: UpdateNotices,
};
