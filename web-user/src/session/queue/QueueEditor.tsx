import type { QueuedMessage } from '@qd/contracts/events.ts';
import { useEffect, useLayoutEffect, useRef, type KeyboardEvent } from 'react';
import { commonWords } from '#kit/text/commonWords.ts';
import { isComposing } from '#kit/text/composing.ts';
import { hasLongWord } from '#kit/text/longWord.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, classNames, goOnAt, isFocusLost, useEscapeInside } from '#kit/ui/index.ts';
import { composerBelow } from './QueuedRow.tsx';
import type { QueueOperations } from './queuedMessages.ts';
import { queueTexts } from './queueTexts.ts';

/** The service takes five minutes without a word for the end. */
const TELL_AGAIN_MS = 30_000;

export interface QueueEditorProps {
  message: QueuedMessage;
  /** As the user has changed it. */
  text: string;
  onChange: (text: string) => void;
  isBusy: boolean;
  /** Resolves to whether the text was saved. */
  onSave: (text: string) => Promise<boolean>;
  onEditor: QueueOperations['noteEditor'];
  /** Closes the editor, and keeps the text. */
  onLeave: () => void;
  onClose: () => void;
}

/** Stands in place of a queued message while it is changed, which waits for whoever writes here. */
export function QueueEditor(props: QueueEditorProps) {
  const { message, text, onChange, isBusy, onSave, onEditor } = props;
  const { clientMsgId } = message;
  const t = useT();
  const canSave = !isBusy && Boolean(text.trim() || message.attachments?.length);

  const row = useRef<HTMLLIElement>(null);
  // Whoever has changed the message writes on below, also when it went out with that.
  useLayoutEffect(() => {
    const composer = composerBelow(row.current!);
    return () => queueMicrotask(() => isFocusLost() && goOnAt(composer));
  }, []);

  const toldMs = useRef(-Infinity);
  useEffect(() => {
    if (performance.now() - toldMs.current < TELL_AGAIN_MS) return;
    toldMs.current = performance.now();
    void onEditor(clientMsgId, true);
  }, [onEditor, clientMsgId, text]);

  async function save(): Promise<void> {
    if (canSave && (await onSave(text.trim()))) props.onClose();
  }

  function leave(close: () => void): void {
    void onEditor(clientMsgId, false);
    close();
  }

  function saveByKey(event: KeyboardEvent): void {
    if (isComposing(event.nativeEvent)) return;
    if (event.key !== 'Enter' || event.shiftKey) return;
    event.preventDefault();
    void save();
  }
  const escape = useEscapeInside(() => leave(props.onLeave));

  return (
    <li ref={row} className="queue-edit" {...escape}>
      <textarea
        // Who comes back to the chat finds it open, and hasn't asked for it just now.
        autoFocus={text === (message.text ?? '')}
        className={classNames('queue-edit-box', hasLongWord(text) && 'long-word')}
        rows={2}
        aria-label={t(queueTexts.editBox)}
        value={text}
        onChange={(event) => onChange(event.target.value)}
        onKeyDown={saveByKey}
      />
      <div className="queue-edit-bar">
        <Button variant="ghost" size="sm" onClick={() => leave(props.onClose)}>
          {t(commonWords.cancel)}
        </Button>
        <Button size="sm" busy={isBusy} disabled={!canSave} onClick={() => void save()}>
          {t(commonWords.save)}
        </Button>
      </div>
    </li>
  );
}
