import { use } from 'react';
import { useT } from '#kit/text/useT.ts';
import { NotesContext } from '../rows/rowContexts.ts';
import { timelineTexts as texts } from '../timelineTexts.ts';
import { Note, NoteLine } from './Note.tsx';

/** Stands where a forked session leaves the one that it comes from. */
export function ForkNote() {
  const t = useT();
  const { forkParentTitle: title } = use(NotesContext);
  return (
    <NoteLine>
      <Note icon="fork">
        <span>{title ? t(texts.forkedFrom, { title }) : t(texts.forkedFromUnknown)}</span>
      </Note>
    </NoteLine>
  );
}
