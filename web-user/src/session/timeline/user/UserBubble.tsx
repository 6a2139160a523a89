import { memo } from 'react';
import { NoteLine } from '../notes/Note.tsx';
import type { RowProps } from '../rows/rowRenderer.ts';
import { AutoResumeNote } from './AutoResumeNote.tsx';
import { SpawnNoteLine } from './SpawnNoteLine.tsx';
import { UserMessage } from './UserMessage.tsx';

/** The user's side of the transcript. What the service sends in the user's name is a note. */
export const UserBubble = memo(function UserBubble({ row }: RowProps<'user'>) {
  if (row.spawnNote) {
    return (
      <NoteLine>
        <SpawnNoteLine note={row.spawnNote} />
      </NoteLine>
    );
  }
  if (row.autoResume) {
    const { text, noteLabel, noteMsg, noteIcon } = row;
    return (
      <NoteLine>
        <AutoResumeNote text={text} label={noteLabel} labelMsg={noteMsg} icon={noteIcon} />
      </NoteLine>
    );
  }
  return <UserMessage row={row} />;
});
