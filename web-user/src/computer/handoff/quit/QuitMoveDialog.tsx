import { formatPair } from '@qd/core/text.ts';
import { useRef, useState } from 'react';
import { parseHelperError } from '#app/helperErrors.ts';
import { uiErrorText } from '#app/services/errorText.ts';
import { useT } from '#kit/text/useT.ts';
import { Banner, Button, Dialog, DialogActions, useToast } from '#kit/ui/index.ts';
import { handoffErrorText } from '../handoffErrorText.ts';
import {
  continueStoppedTasks,
  moveLocalTasksToCloud,
  type MoveProgress,
  type QuitMoveDeps,
} from './moveLocalTasks.ts';
import './quit.css';
import { quitTexts as texts, tasksText } from './quitTexts.ts';

export type QuitReply = 'cancel' | 'whenDone' | 'now';

export interface QuitMoveDialogProps {
  /** The busy tasks on this computer. */
  sessionIds: readonly string[];
  deps: QuitMoveDeps;
  onReply: (action: QuitReply) => void;
}

/** The user wants to quit while tasks run here. They can end first, or go on in the cloud. */
export function QuitMoveDialog({ sessionIds, deps, onReply }: QuitMoveDialogProps) {
  const t = useT();
  const toast = useToast();
  const why = useRef<HTMLSpanElement>(null);
  const [progress] = useState<MoveProgress>(() => new Map());
  const [isWorking, setIsWorking] = useState(false);
  const [error, setError] = useState<string>();

  const name = tasksText(sessionIds, deps.title, t(texts.unnamed));

  async function move(): Promise<void> {
    setIsWorking(true);
    setError(undefined);
    try {
      await moveLocalTasksToCloud(deps, sessionIds, progress);
      onReply('whenDone');
    } catch (failure) {
      const { code, raw } = parseHelperError(failure);
      setError(code === 'TIMEOUT' ? t(texts.timeout) : handoffErrorText(code, raw));
      setIsWorking(false);
    }
  }

  /** What was stopped for a move that failed goes on first. */
  async function leave(action: QuitReply): Promise<void> {
    if (isWorking) return;
    setIsWorking(true);
    try {
      await continueStoppedTasks(deps, progress);
    } catch (failure) {
      const text = t(texts.stillStopped, { err: uiErrorText(failure) });
      if (action === 'whenDone') {
        // The app would quit at once, with the work undone.
        setError(text);
        setIsWorking(false);
        return;
      }
      toast(text, { error: true });
    }
    onReply(action);
  }

  return (
    <Dialog
      title={t(texts.title)}
      desc={
        <span ref={why} tabIndex={-1} className="quit-why">
          {t(formatPair(texts.desc, { name }))}
        </span>
      }
      // Whoever quits by a slip of the hand goes on typing.
      initialFocus={why}
      closable
      onClose={() => void leave('cancel')}
      footer={
        <DialogActions
          isBusy={isWorking}
          cancelText={t(texts.whenDone)}
          onCancel={() => void leave('whenDone')}
        >
          <Button variant="primary" busy={isWorking} onClick={() => void move()}>
            {t(texts.move)}
          </Button>
        </DialogActions>
      }
    >
      {error && <Banner tone="danger">{error}</Banner>}
    </Dialog>
  );
}
