import { formatPair } from '@qd/core/text.ts';
import { useRef } from 'react';
import { markUnseen } from '#kit/text/unseen.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, Dialog, DialogActions } from '#kit/ui/index.ts';
import './quit.css';
import type { QuitReply } from './QuitMoveDialog.tsx';
import { quitTexts as texts, tasksText } from './quitTexts.ts';

export interface QuitCommandsDialogProps {
  /** The tasks whose tools are at work on this computer. */
  sessionIds: readonly string[];
  title: (sessionId: string) => string | undefined;
  /** What they do at the moment: command lines and paths. */
  steps: readonly string[];
  onReply: (action: QuitReply) => void;
}

const MAX_STEPS = 5;

/** The user wants to quit while agents in the cloud work on this computer. */
export function QuitCommandsDialog(props: QuitCommandsDialogProps) {
  const { sessionIds, title, steps, onReply } = props;
  const t = useT();
  const why = useRef<HTMLSpanElement>(null);
  const name = tasksText(sessionIds, title, t(texts.unnamed));
  return (
    <Dialog
      title={t(texts.title)}
      desc={
        <span ref={why} tabIndex={-1} className="quit-why">
          {t(formatPair(texts.commandsDesc, { name }))}
        </span>
      }
      // Whoever quits by a slip of the hand goes on typing.
      initialFocus={why}
      closable
      onClose={() => onReply('cancel')}
      footer={
        <DialogActions cancelText={t(texts.now)} onCancel={() => onReply('now')}>
          <Button variant="primary" onClick={() => onReply('whenDone')}>
            {t(texts.whenDone)}
          </Button>
        </DialogActions>
      }
    >
      <div className="quit-steps">
        {steps.slice(0, MAX_STEPS).map((step, index) => (
          <code key={index} className="mono" title={markUnseen(step)}>
            {markUnseen(step)}
          </code>
        ))}
        {steps.length > MAX_STEPS && <small>{t(texts.more, { n: steps.length })}</small>}
      </div>
    </Dialog>
  );
}
