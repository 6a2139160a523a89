/*
 * Asks the user about requests to reach a sensitive location. `observe` takes them from the
 * program's events and remembers the path under the request's id. An answer that allows one needs
 * that id to be known, and its dialog shows the remembered path. Other answers pass without a
 * dialog.
 */
import type { TextPair } from '@qd/core/text.ts';
import { isRecord } from '@qd/core/json.ts';
import { tr } from '../../i18n.ts';
import type { HelperConfirm } from '../../localServices.ts';
import { displayPath } from '../display.ts';
import { type ConsentContext, type Consents, joinLines } from './consent.ts';

const MAX_PENDING_EXEC_CONFIRMS = 64;

const texts = {
  expired: {
    zh: '这个确认请求已过期或不存在',
    en: 'This request has expired or no longer exists.',
  },
  allow: {
    zh: '允许智能体访问这个位置？',
    en: 'Allow the agent to access this location?',
  },
  allowDetail: {
    zh: '这个位置在敏感位置清单里（如密钥、系统配置）。只对这一次操作有效。',
    en: 'This location is on the sensitive locations list (such as keys or system settings). This applies to this action only.',
  },
  allowAction: { zh: '允许', en: 'Allow' },
} satisfies Record<string, TextPair>;

/** Keys, system settings and the like, which the program asks about each time. */
export function sensitivePathConsents({ ask }: ConsentContext): {
  consents: Consents;
  observe: HelperConfirm['observe'];
} {
  /** As the program has named them, whatever the page says. The oldest first. */
  const pending = new Map<string, string>();

  return {
    consents: {
      async 'local_exec.confirm_answer'(params) {
        const id = String(params.id);
        if (params.allow === true) {
          const path = pending.get(id);
          if (path === undefined) throw new Error(tr(texts.expired));
          await ask({
            message: tr(texts.allow),
            detail: joinLines(displayPath(path, 300), '', tr(texts.allowDetail)),
            action: tr(texts.allowAction),
            warning: true,
          });
        }
        // If `ask` rejects, this isn't reached: the entry stays, and the same request can be
        // answered again.
        pending.delete(id);
        return params;
      },
    },

    observe(events) {
      for (const { type, data } of events) {
        if (type !== 'local_exec.confirm' || !isRecord(data)) continue;
        const { id, path, expired } = data;
        if (typeof id !== 'string') continue;
        // Once forgotten, an expired request can't be allowed any more; such an answer fails
        // before the dialog.
        if (expired === true) pending.delete(id);
        else if (typeof path === 'string') pending.set(id, path);

        // A Map keeps insertion order, so the first key is the oldest. An event adds one entry at
        // most, so removing one is enough: the 65th pushes out the first.
        const [oldest] = pending.keys();
        if (pending.size > MAX_PENDING_EXEC_CONFIRMS && oldest) pending.delete(oldest);
      }
    },
  };
}
