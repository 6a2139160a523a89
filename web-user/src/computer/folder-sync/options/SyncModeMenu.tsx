/*
 * Draws a cloud button that opens a popover with the sync mode of one chat. It keeps just the open
 * state; reading and saving the mode is left to SyncModeOverride, which gets the chat as a session
 * target.
 */
import { useRef, useState } from 'react';
import { rightPanelTexts as texts } from '#app/sessions/index.ts';
import { useT } from '#kit/text/useT.ts';
import { IconButton, Popover } from '#kit/ui/index.ts';
import { SyncModeOverride } from './SyncModeOverride.tsx';
import './syncOptions.css';

/** Lets the user choose how the files of one chat are kept in step. */
export function SyncModeMenu({ sessionId }: { sessionId: string }) {
  const t = useT();
  // Shared by the button and the popover, which uses it as its anchor.
  const button = useRef<HTMLButtonElement>(null);
  const [isOpen, setIsOpen] = useState(false);
  return (
    <>
      <IconButton
        ref={button}
        icon="cloud"
        label={t(texts.syncMode)}
        aria-haspopup="dialog"
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
      />
      <Popover
        open={isOpen}
        onClose={() => setIsOpen(false)}
        anchor={button}
        label={t(texts.taskSyncMode)}
        align="end"
        className="so-pop"
      >
        <SyncModeOverride
          target={{ session_id: sessionId }}
          from={texts.syncInheritProject}
          title={texts.thisTaskSyncMode}
        />
      </Popover>
    </>
  );
}
