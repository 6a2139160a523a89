import type { FileDiff, NotesEnv } from '../../timeline/index.ts';
import type { OpenChat } from '../useOpenChat.ts';
import { useLastTurnFiles } from './useLastTurnFiles.ts';
import { useSessionForks, type SessionForks } from './useSessionForks.ts';
import { useTranscriptExport } from './useTranscriptExport.ts';
import { useTranscriptNotes } from './useTranscriptNotes.ts';

/** What can be done with what was said, from its rows, the chat's menu and the keyboard. */
export interface Transcript {
  forks: SessionForks;
  notes: NotesEnv;
  /** What the last turn has changed in the project. */
  lastTurnFiles: readonly FileDiff[] | undefined;
  /** The whole chat. It may have to be loaded first. */
  markdown: () => string | Promise<string>;
}

export function useTranscript({ session, conversation, can, controls }: OpenChat): Transcript {
  const forks = useSessionForks(session, can.fork);
  const notes = useTranscriptNotes(conversation, controls.messageOptions);
  const lastTurnFiles = useLastTurnFiles(conversation);
  const markdown = useTranscriptExport({ conversation, notes, lastTurnFiles });
  return { forks, notes, lastTurnFiles, markdown };
}
