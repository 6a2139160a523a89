import { AUTO_RESUME_SWITCH_MSG } from '@qd/core/domain/notices/autoResume.ts';
import type { Language } from '@qd/core/text.ts';
import type { TimelineRow } from '@qd/core/timeline/rows.ts';
import { plainTextOf } from '#kit/markdown/index.ts';
import { currentLang } from '#kit/text/language.ts';
import { scrubUpstreamHost } from '../notes/scrubUpstreamHost.ts';
import { spawnNoteText } from '../spawnNoteText.ts';
import { timelineTexts } from '../timelineTexts.ts';

const known: Readonly<Record<Language, WeakMap<TimelineRow, string>>> = {
  zh: new WeakMap(),
  en: new WeakMap(),
};

/** What a row says, for finding and copying it while it isn't in the page. */
export function rowPlainText(row: TimelineRow, language: Language = currentLang()): string {
  const texts = known[language];
  let text = texts.get(row);
  if (text === undefined) {
    text = readText(row, language);
    texts.set(row, text);
  }
  return text;
}

function readText(row: TimelineRow, language: Language): string {
  switch (row.kind) {
    case 'user': {
      const { spawnNote, autoResume, noteMsg, noteLabel, text } = row;
      if (spawnNote) return spawnNoteText(spawnNote, language);
      if (autoResume) return noteMsg?.[language] ?? (noteLabel || AUTO_RESUME_SWITCH_MSG[language]);
      return text;
    }
    case 'answerChunk':
      return plainTextOf(row.markdown, undefined, row.hash);
    case 'media':
      return row.caption ?? '';
    case 'divider':
      return timelineTexts.forkedFromUnknown[language];
    case 'status':
      return row.msg?.[language] ?? row.text;
    case 'error':
      return row.msg?.[language] ?? scrubUpstreamHost(row.text, language).text;
    default:
      return '';
  }
}
