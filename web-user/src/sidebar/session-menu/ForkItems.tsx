/*
 * Offers a submenu for going on from a chat in another one. Forking in place needs a turn number
 * that the open page of the chat hands over in extras; without it the entry is turned off and
 * tells why. A blank chat beside this one can be begun regardless, through onNewHere.
 */
import type { Session } from '@qd/contracts/session.ts';
import { useForkSession } from '#app/session-actions/index.ts';
import type { SessionMenuExtras } from '#app/shell/index.ts';
import { useT } from '#kit/text/useT.ts';
import { Icon, MenuItem, MenuSeparator, MenuSubmenu } from '#kit/ui/index.ts';
import { MenuEntry } from './MenuEntry.tsx';
import { sessionMenuTexts as texts } from './sessionMenuTexts.ts';

export interface ForkItemsProps {
  session: Session;
  extras?: SessionMenuExtras;
  /** Begins a blank chat beside this one. */
  onNewHere: () => void;
}

/** The ways to another chat that goes on from this one. */
export function ForkItems({ session, extras, onNewHere }: ForkItemsProps) {
  const t = useT();
  const fork = useForkSession();
  const { forkSeq, forkWhy } = extras ?? {};
  // Compared with undefined rather than tested for truth, so that 0 counts as a turn too.
  const canFork = forkSeq !== undefined && !forkWhy;
  // The page's own reason goes first. Failing that, extras without a turn number mean that there
  // is no turn to fork from, and no extras at all mean that the chat isn't open.
  const whyNot = forkWhy || t(extras ? texts.forkNoTurn : texts.forkOpenFirst);

  return (
    <MenuSubmenu icon={<Icon name="fork" />} label={t(texts.fork)}>
      <MenuEntry
        why={!canFork && whyNot}
        hint={t(texts.forkHereHint)}
        onSelect={() => void fork(session, forkSeq)}
      >
        {t(texts.forkHere)}
      </MenuEntry>
      <MenuItem aria-disabled>
        {t(texts.forkNew)}
        <small>{t(session.standalone ? texts.forkNoWorktree : texts.forkNewLater)}</small>
      </MenuItem>
      <MenuSeparator />
      <MenuEntry hint={t(texts.newHereHint)} onSelect={onNewHere}>
        {t(texts.newHere)}
      </MenuEntry>
    </MenuSubmenu>
  );
}
