/*
 * Renders a text area that keeps its own draft and hands it to onSend on Enter. The draft is
 * cleared only after the promise resolves to true, so a refused message is still there to send
 * again.
 */
import type { TextPair } from '@qd/core/text.ts';
import { useState, type KeyboardEvent } from 'react';
import { isComposing } from '#kit/text/composing.ts';
import { useT } from '#kit/text/useT.ts';

export interface MessageBoxProps {
  placeholder: TextPair;
  /** Resolves to whether the message was taken. Otherwise the text stays. */
  onSend: (text: string) => Promise<boolean>;
}

/** A text area that sends with Enter. */
export function MessageBox({ placeholder, onSend }: MessageBoxProps) {
  const t = useT();
  const [text, setText] = useState('');

  async function send(): Promise<void> {
    // Blank text is never handed over. Other text goes out as typed, with its outer spaces.
    if (text.trim() && (await onSend(text))) setText('');
  }
  function onKeyDown(event: KeyboardEvent): void {
    // Shift+Enter keeps its usual line break, and an Enter that belongs to an input method's
    // composition must not send a half-written word.
    if (event.key !== 'Enter' || event.shiftKey || isComposing(event.nativeEvent)) return;
    event.preventDefault();
    void send();
  }
  return (
    <textarea
      className="msg-box"
      rows={3}
      data-kb="composer"
      aria-label={t(placeholder)}
      placeholder={t(placeholder)}
      value={text}
      onChange={(event) => setText(event.target.value)}
      onKeyDown={onKeyDown}
    />
  );
}
