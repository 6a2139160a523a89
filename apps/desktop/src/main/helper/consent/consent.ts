import type { Session } from '@qd/contracts/session.ts';
import type { TextPair } from '@qd/core/text.ts';
import type { ConsentDialog } from '../../window/confirm.ts';
import type { Grants } from '../../files/grants.ts';
import { mainCommon, tr } from '../../i18n.ts';
import type { HelperParams, Supervisor } from '../../localServices.ts';
import { displayText } from '../display.ts';

/** What the consents go by. None of it comes from the page. */
export interface ConsentSources {
  getSession: (sessionId: string) => Promise<ConsentSession>;
  getProject: (projectId: string) => Promise<{ name?: unknown }>;
  /** Straight to the local execution program. */
  helper: Supervisor['request'];
  granted: Grants['granted'];
  /** The user's home folder, empty when the system names none. */
  home: string;
}

export type ConsentSession = Partial<
  Pick<Session, 'title' | 'harness' | 'local_permission_mode' | 'standalone' | 'project_id'>
>;

export interface ConsentContext extends ConsentSources {
  /** Fails unless the user agrees. */
  ask: (dialog: ConsentDialog) => Promise<void>;
}

/** Gives the parameters to send on, or fails. */
export type Consent = (params: HelperParams) => Promise<HelperParams>;
export type Consents = Readonly<Record<string, Consent>>;

/** The user said no. Pages take the code for a quiet end. */
export class ConfirmCancelled extends Error {
  override name = 'ConfirmCancelled';
  readonly code = 'CANCELLED';

  constructor() {
    super(`CANCELLED: ${tr(texts.cancelled)}`);
  }
}

const texts = {
  cancelled: { zh: '已取消', en: 'Cancelled' },
} satisfies Record<string, TextPair>;

export async function projectName({ getProject }: ConsentSources, id: unknown): Promise<string> {
  const { name } = await getProject(String(id));
  return displayText(name, tr(mainCommon.untitledProject), 40);
}

/** Lines of a dialog's detail, without those that have nothing to say. */
export function joinLines(...lines: (string | false | undefined)[]): string {
  return lines.filter((line) => typeof line === 'string').join('\n');
}
