/*
 * Turns the status of a changed file into a letter with its wording, and draws that letter as a
 * labelled mark whose meaning a screen reader and a tooltip can tell.
 */
import { lookUp } from '@qd/core/lookUp.ts';
import { useT } from '#kit/text/useT.ts';
import type { ChangedFile } from '../changes/index.ts';
import { filesTexts as texts } from './filesTexts.ts';

const MODIFIED = { letter: 'M', label: texts.markM, sentence: texts.changedFile };
const OTHERS = {
  added: { letter: 'A', label: texts.markA, sentence: texts.addedFile },
  deleted: { letter: 'D', label: texts.markD, sentence: texts.deletedFile },
};

/** What the session did to a file, as a letter and in words. */
export function changeWords({ file }: ChangedFile) {
  // Any status besides added and deleted counts as modified, so callers get words for every file.
  return lookUp(OTHERS, file.status) ?? MODIFIED;
}

export function ChangeLetter({ changed }: { changed: ChangedFile }) {
  const t = useT();
  const { letter, label } = changeWords(changed);
  return (
    <span className="fl-mark" role="img" aria-label={t(label)} title={t(label)} data-mark={letter}>
      {letter}
    </span>
  );
}
