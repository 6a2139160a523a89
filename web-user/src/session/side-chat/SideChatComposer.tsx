import { ComposerHost, sideChatDraftKey, type ComposerProps } from '../composer/index.ts';

export interface SideChatComposerProps extends Pick<
  ComposerProps,
  'placeholder' | 'disabled' | 'disabledReason' | 'labels' | 'canStop' | 'busy' | 'onStop'
> {
  sessionId: string;
  /** Whether the message was taken, so that its text can go. */
  onSend: (text: string) => Promise<boolean>;
}

/** Where the user writes to a side chat. It has a draft of its own beside the session's. */
export function SideChatComposer({ sessionId, onSend, ...props }: SideChatComposerProps) {
  return (
    <ComposerHost
      {...props}
      draftKey={sideChatDraftKey(sessionId)}
      mic={false}
      stopWhileTyping
      onSend={({ text }) => onSend(text)}
    />
  );
}
