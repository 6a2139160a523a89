/*
 * Asks the user to confirm an action, on request only after typing a given word.
 * `useConfirmDialog` keeps the options of the open question, and `ConfirmDialog` runs `onConfirm`
 * and closes once it has succeeded. Closing drops the options and with them the dialog, so the
 * next question starts with an empty field and no old error.
 */
import type { TextPair } from '@qd/core/text.ts';
import { useState, type ReactNode } from 'react';
import { useT } from '../../text/useT.ts';
import { Banner } from '../Banner.tsx';
import { Button } from '../Button.tsx';
import { failureText } from '../errorMessage.ts';
import { Input } from '../Field.tsx';
import { Dialog } from './Dialog.tsx';
import { DialogActions } from './DialogActions.tsx';

const confirmTexts = {
  typeBefore: { zh: '请输入 ', en: 'Type ' },
  typeAfter: { zh: ' 以确认', en: ' to confirm' },
} satisfies Record<string, TextPair>;

/** Leaves room for an error below the field. */
const HEIGHT_WITH_FIELD = 360;

export interface ConfirmOptions {
  title: string;
  desc?: ReactNode;
  /**
   * Label of the button that runs `onConfirm`.
   */
  confirmText: string;
  cancelText?: string;
  /** What it does can't be undone. */
  danger?: boolean;
  /** A word that the user has to type first. */
  typeToConfirm?: string;
  /** Gets what was typed. The dialog stays open when it fails. */
  onConfirm: (typed: string) => unknown;
}

export interface ConfirmDialogProps {
  o: ConfirmOptions;
  onClose: () => void;
  formatError?: (error: unknown) => string;
}

export function ConfirmDialog({ o, onClose, formatError = failureText }: ConfirmDialogProps) {
  const t = useT();
  const [text, setText] = useState('');
  const [attempt, setAttempt] = useState<Attempt>({ state: 'idle' });
  const typed = text.trim();
  const isBusy = attempt.state === 'busy';
  // Spaces around the typed word don't count, but case does: for `delete`, ` delete ` passes and
  // `Delete` doesn't. Without a word to type, nothing is blocked.
  const isBlocked = o.typeToConfirm !== undefined && typed !== o.typeToConfirm;

  // Goes from busy to either closed or failed. A new try replaces the failed state, which also
  // takes the old error off the screen.
  async function confirm(): Promise<void> {
    setAttempt({ state: 'busy' });
    try {
      // Works for plain functions and promises alike. Only a throw or a rejection counts as
      // failure; a returned false closes the dialog like any other value.
      await o.onConfirm(typed);
    } catch (error) {
      // The typed text is kept, so the user can try again at once.
      setAttempt({ state: 'failed', error });
      return;
    }
    onClose();
  }

  return (
    <Dialog
      title={o.title}
      desc={o.desc}
      height={o.typeToConfirm === undefined ? undefined : HEIGHT_WITH_FIELD}
      onClose={() => {
        // While the action runs, the dialog's own request to close is ignored, so that a failure
        // still has a place to show.
        if (!isBusy) onClose();
      }}
      footer={
        <DialogActions isBusy={isBusy} cancelText={o.cancelText} onCancel={() => onClose()}>
          <Button
            variant={o.danger ? 'secondary' : 'primary'}
            className={o.danger ? 'btn-danger-fill' : undefined}
            busy={isBusy}
            disabled={isBlocked}
            onClick={confirm}
          >
            {o.confirmText}
          </Button>
        </DialogActions>
      }
    >
      {o.typeToConfirm !== undefined && (
        <label className="qd-field qd-fld">
          <span>
            {t(confirmTexts.typeBefore)}
            <code>{o.typeToConfirm}</code>
            {t(confirmTexts.typeAfter)}
          </span>
          <Input
            autoComplete="off"
            value={text}
            disabled={isBusy}
            onChange={(event) => setText(event.target.value)}
          />
        </label>
      )}
      {attempt.state === 'failed' && <Banner tone="danger">{formatError(attempt.error)}</Banner>}
    </Dialog>
  );
}

/**
 * The error exists only in the failed state, so the state has to be checked before it can be read.
 */
type Attempt = { state: 'idle' | 'busy' } | { state: 'failed'; error: unknown };

/** Asks before something is done. Draw `element` anywhere; `open` shows the question. */
export function useConfirmDialog(formatError?: (error: unknown) => string): {
  open: (options: ConfirmOptions) => void;
  element: ReactNode;
} {
  // Undefined while no question is open. Opening another one replaces the options of the first.
  const [options, setOptions] = useState<ConfirmOptions>();
  return {
    open: setOptions,
    element: options && (
      <ConfirmDialog o={options} onClose={() => setOptions(undefined)} formatError={formatError} />
    ),
  };
}
