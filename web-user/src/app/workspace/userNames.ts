import type { User } from '@qd/contracts/workspace.ts';
import type { TextPair } from '@qd/core/text.ts';
import type { Translate } from '#kit/text/useT.ts';

const USER: TextPair = { zh: '用户', en: 'User' };

type Named = Pick<User, 'display_name' | 'email'>;

/** What to call a user: by name, else by the first half of the e-mail address. */
export function userDisplayName(user: Named | undefined, t: Translate): string {
  return user?.display_name?.trim() || user?.email?.split('@')[0]?.trim() || t(USER);
}

/** The letter that stands for a user without a picture. */
export function userInitial(user: Named | undefined, t: Translate): string {
  const [first = ''] = userDisplayName(user, t);
  return first.toUpperCase();
}
