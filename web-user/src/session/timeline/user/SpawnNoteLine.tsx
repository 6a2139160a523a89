import type { SpawnNote, SpawnStatus } from '@qd/core/domain/subagents/spawn.ts';
import { useLang } from '#kit/text/useT.ts';
import { Note } from '../notes/Note.tsx';
import { spawnNoteText } from '../spawnNoteText.ts';

const ICONS = {
  done: 'okcircle',
  stopped: 'stopc',
  interrupted: 'warnline',
  failed: 'warnline',
  waiting: 'info',
} as const satisfies Record<SpawnStatus, string>;

/** What a sub-session reported back. */
export function SpawnNoteLine({ note }: { note: SpawnNote }) {
  return (
    <Note icon={note.status ? ICONS[note.status] : 'info'} data-testid="spawn-note">
      <span>{spawnNoteText(note, useLang())}</span>
    </Note>
  );
}
