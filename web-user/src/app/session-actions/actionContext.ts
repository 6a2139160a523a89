import type { AppStores } from '@qd/core/stores/index.ts';
import type { PushToast } from '#kit/ui/index.ts';
import type { AppServices } from '../appServices.ts';
import type { SidebarSync } from '../session-lists/index.ts';

/** What moving and archiving need. */
export interface ActionContext {
  api: Pick<AppServices['api'], 'call'>;
  stores: Pick<AppStores, 'sessions'>;
  sync: Pick<SidebarSync, 'data' | 'setGroups' | 'moveToProject' | 'noteRegroup'>;
  toast: PushToast;
  /** Asks the user. */
  confirm: (question: string) => Promise<boolean>;
  /** Unfolds a group of the sidebar, so that what was put there is in view. */
  openGroup?: (groupKey: string) => void;
}
