import type { QueuedMessage } from '@qd/contracts/events.ts';
import { useState, type KeyboardEvent } from 'react';
import { commonWords } from '#kit/text/commonWords.ts';
import { isComposing } from '#kit/text/composing.ts';
import { hasLongWord } from '#kit/text/longWord.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, classNames } from '#kit/ui/index.ts';
import { queueTexts } from './queueTexts.ts';

export interface QueueEditorProps {
  message: QueuedMessage;
  isBusy: boolean;
  /** Resolves to whether the text was saved. */
  onSave: (text: string) => Promise<boolean>;
  onClose: () => void;
}

/** Stands in place of a queued message while it is changed. */
export function QueueEditor({ message, isBusy, onSave, onClose }: QueueEditorProps) {
  const t = useT();
  const [text, setText] = useState(message.text ?? '');
  const canSave = !isBusy && Boolean(text.trim() || message.attachments?.length);

  async function save(): Promise<void> {
    if (canSave && (await onSave(text.trim()))) onClose();
  }

  function onKeyDown(event: KeyboardEvent): void {
    if (isComposing(event.nativeEvent)) return;
    const isSave = event.key === 'Enter' && !event.shiftKey;
    if (!isSave && event.key !== 'Escape') return;
    event.preventDefault();
    if (isSave) void save();
    else onClose();
  }

  return (
    <li className="queue-edit">
      <textarea
        autoFocus
        className={classNames('queue-edit-box', hasLongWord(text) && 'long-word')}
        rows={2}
        aria-label={t(queueTexts.editBox)}
        value={text}
        onChange={(event) => setText(event.target.value)}
        onKeyDown={onKeyDown}
      />
      <div className="queue-edit-bar">
        <Button variant="ghost" size="sm" onClick={onClose}>
          {t(commonWords.cancel)}
        </Button>
        <Button size="sm" busy={isBusy} disabled={!canSave} onClick={() => void save()}>
          {t(commonWords.save)}
        </Button>
      </div>
    </li>
  );
}
