import { useLang } from '#kit/text/useT.ts';
import { fullMessageTime, messageTime } from './messageTime.ts';

export interface TimeStampProps {
  /** An ISO time. Nothing shows without a readable one. */
  at: string | undefined;
  className?: string;
}

/** When a message was written, or a turn ended. */
export function TimeStamp({ at, className }: TimeStampProps) {
  const language = useLang();
  const text = messageTime(at, language);
  if (text === '') return null;

  return (
    <time className={className} dateTime={at} data-tip={fullMessageTime(at, language)}>
      {text}
    </time>
  );
}
