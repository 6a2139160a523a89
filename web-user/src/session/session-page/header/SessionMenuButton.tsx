import type { Session } from '@qd/contracts/session.ts';
import type { RefObject } from 'react';
import { rightPanelTexts as texts } from '#app/sessions/index.ts';
import { useShellActions, type SessionMenuExtras } from '#app/shell/index.ts';
import { useT } from '#kit/text/useT.ts';
import { IconButton } from '#kit/ui/index.ts';

export interface SessionMenuButtonProps {
  session: Session;
  extras: SessionMenuExtras;
  anchor: RefObject<HTMLButtonElement | null>;
}

/** Opens all that can be done with the chat. */
export function SessionMenuButton({ session, extras, anchor }: SessionMenuButtonProps) {
  const t = useT();
  const { openSessionMenu } = useShellActions();
  return (
    <IconButton
      ref={anchor}
      icon="more"
      label={t(texts.chatActions)}
      aria-haspopup="menu"
      aria-expanded={false}
      onClick={() => openSessionMenu({ session, anchor, extras })}
    />
  );
}
