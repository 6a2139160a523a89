import { AUTO_RESUME_SWITCH_MSG } from '@qd/core/domain/notices/autoResume.ts';
import type { TextPair } from '@qd/core/text.ts';
import { useState } from 'react';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { AnyText, Chevron, type IconName } from '#kit/ui/index.ts';
import { Note } from '../notes/Note.tsx';
import { userRowTexts } from '../userRowTexts.ts';
import './user.css';

export interface AutoResumeNoteProps {
  /** What was sent in the user's name. */
  text: string;
  label?: string;
  labelMsg?: TextPair;
  icon?: IconName;
}

/** A message that the app or a timer sent by itself. Its words show when the user asks for them. */
export function AutoResumeNote({ text, label, labelMsg, icon = 'info' }: AutoResumeNoteProps) {
  const t = useT();
  const [isOpen, setIsOpen] = useState(false);
  const name = labelMsg ? t(labelMsg) : label || t(AUTO_RESUME_SWITCH_MSG);

  return (
    <div className="ar-note" role="note" aria-label={name}>
      <Note look="rn" icon={icon} role={undefined}>
        <span>{name}</span>
        {text && (
          <button
            type="button"
            className="ar-tg"
            aria-expanded={isOpen}
            onClick={() => setIsOpen(!isOpen)}
          >
            {t(isOpen ? userRowTexts.showLess : commonWords.details)}
            <Chevron size={12} open={isOpen} />
          </button>
        )}
      </Note>
      {isOpen && (
        <p className="ar-detail">
          <AnyText>{text}</AnyText>
        </p>
      )}
    </div>
  );
}
