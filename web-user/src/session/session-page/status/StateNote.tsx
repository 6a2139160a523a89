import type { Session } from '@qd/contracts/session.ts';
import { DORMANT_MSG } from '@qd/core/domain/notices/notices.ts';
import { selectRows } from '@qd/core/stores/rows.ts';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useStore } from '#app/useStore.ts';
import { useWorkspace } from '#app/workspace/index.ts';
import { useT } from '#kit/text/useT.ts';
import { Note, NoteLine } from '../../timeline/index.ts';
import { useDelayedFlag } from '#kit/ui/index.ts';
import { stateNoteKind } from './stateNote.ts';
import { statusTexts as texts } from './statusTexts.ts';

/** Each turn waits in line for a moment, which needs no word. */
const QUEUED_DELAY_MS = 1000;

/** Ends the transcript of a session that waits for its turn or sleeps. */
export function StateNote({ session }: { session: Session }) {
  const t = useT();
  const { env } = useWorkspace();
  const { rows } = useAppServices().stores;
  const kind = useStore(rows, (state) =>
    stateNoteKind(session, env, selectRows(session.session_id)(state).at(-1)),
  );
  const isLate = useDelayedFlag(kind === 'queued', QUEUED_DELAY_MS);
  if (!kind || (kind === 'queued' && !isLate)) return null;
  return (
    <NoteLine>
      <Note icon="info">{t(kind === 'queued' ? texts.queued : DORMANT_MSG)}</Note>
    </NoteLine>
  );
}
