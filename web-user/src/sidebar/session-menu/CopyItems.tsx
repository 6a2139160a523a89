/*
 * Offers a submenu that copies something of a chat: its link, its text as Markdown, or its working
 * directory. It copies nothing itself, but reports the chosen kind through onCopy and leaves the
 * work to the menu around it.
 */
import type { Session } from '@qd/contracts/session.ts';
import { useT } from '#kit/text/useT.ts';
import { Icon, MenuSubmenu } from '#kit/ui/index.ts';
import { MenuEntry } from './MenuEntry.tsx';
import { sessionMenuTexts as texts } from './sessionMenuTexts.ts';
import type { CopyKind } from './useSessionCommands.ts';

export interface CopyItemsProps {
  session: Session;
  /** The chat is open, so its text is at hand. */
  hasMarkdown: boolean;
  /**
   * For "markdown" the receiver has to supply the text, since only the kind is passed on.
   */
  onCopy: (kind: CopyKind) => void;
}

export function CopyItems({ session, hasMarkdown, onCopy }: CopyItemsProps) {
  const t = useT();
  return (
    <MenuSubmenu icon={<Icon name="copy" />} label={t(texts.copy)}>
      <MenuEntry keys="copyLink" onSelect={() => onCopy('link')}>
        {t(texts.copyLink)}
      </MenuEntry>
      <MenuEntry
        keys="copyMd"
        why={!hasMarkdown && t(texts.copyMarkdownOpenFirst)}
        onSelect={() => onCopy('markdown')}
      >
        {t(texts.copyMarkdown)}
      </MenuEntry>
      {/* The folder of a chat outside any project is temporary. */}
      {!session.standalone && (
        <MenuEntry keys="copyDir" onSelect={() => onCopy('workdir')}>
          {t(texts.copyWorkdir)}
        </MenuEntry>
      )}
    </MenuSubmenu>
  );
}
