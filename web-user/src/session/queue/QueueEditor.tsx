import type { QueuedMessage } from '@qd/contracts/events.ts';
import type { KeyboardEvent } from 'react';
import { commonWords } from '#kit/text/commonWords.ts';
import { isComposing } from '#kit/text/composing.ts';
import { hasLongWord } from '#kit/text/longWord.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, classNames, Status } from '#kit/ui/index.ts';
import { queueTexts } from './queueTexts.ts';

export interface QueueEditorProps {
  message: QueuedMessage;
  /** As the user has changed it. */
  text: string;
  onChange: (text: string) => void;
  isBusy: boolean;
  /** It has gone out as it was. What was written stays, to be read and copied. */
  isSent: boolean;
  /** Resolves to whether the text was saved. */
  onSave: (text: string) => Promise<boolean>;
  /** Closes the editor, and keeps the text. */
  onLeave: () => void;
  onClose: () => void;
}

/** Stands in place of a queued message while it is changed. */
export function QueueEditor(props: QueueEditorProps) {
  const { message, text, onChange, isBusy, isSent, onSave, onLeave, onClose } = props;
  const t = useT();
  const canSave = !isBusy && !isSent && Boolean(text.trim() || message.attachments?.length);

  async function save(): Promise<void> {
    if (canSave && (await onSave(text.trim()))) onClose();
  }

  function onKeyDown(event: KeyboardEvent): void {
    if (isComposing(event.nativeEvent)) return;
    const isSave = event.key === 'Enter' && !event.shiftKey;
    if (!isSave && event.key !== 'Escape') return;
    event.preventDefault();
    if (isSave) void save();
    else onLeave();
  }

  return (
    <li className="queue-edit">
      <textarea
        // Who comes back to the chat finds it open, and hasn't asked for it just now.
        autoFocus={text === (message.text ?? '')}
        className={classNames('queue-edit-box', hasLongWord(text) && 'long-word')}
        rows={2}
        aria-label={t(queueTexts.editBox)}
        value={text}
        onChange={(event) => onChange(event.target.value)}
        onKeyDown={onKeyDown}
      />
      <div className="queue-edit-bar">
        {isSent && <Status as="span">{t(queueTexts.gone)}</Status>}
        <Button variant="ghost" size="sm" onClick={onClose}>
          {t(commonWords.cancel)}
        </Button>
        {!isSent && (
          <Button size="sm" busy={isBusy} disabled={!canSave} onClick={() => void save()}>
            {t(commonWords.save)}
          </Button>
        )}
      </div>
    </li>
  );
}
