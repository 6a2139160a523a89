/*
 * Draws the note about the computer that runs the task. Its text is the row's own, unless
 * `usePauseText` finds that this row tells of the pause the session is in now. That takes two
 * stores: the sessions say whether there is a pause and why, the rows say which note is the newest
 * to report it.
 */
import type { RunEnvMark } from '@qd/core/domain/fold/timelineItem.ts';
import { selectRows } from '@qd/core/stores/rows.ts';
import { selectLocalExecHint, selectSession } from '@qd/core/stores/sessions.ts';
import type { TextPair } from '@qd/core/text.ts';
import { use, useSyncExternalStore } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import {
  disconnectedText,
  isOfflineUntilMessage,
  isPausedOffline,
  OFFLINE_UNTIL_MESSAGE,
} from '#app/sessions/index.ts';
import { useStore } from '#app/useStore.ts';
import { useT } from '#kit/text/useT.ts';
import { Button } from '#kit/ui/index.ts';
import { createPageMemory, memoryKey, useRemembered } from '#app/pageMemory.ts';
import { NotesContext, UserContext } from '../rows/rowContexts.ts';
import type { RowProps } from '../rows/rowRenderer.ts';
import { timelineTexts as texts } from '../timelineTexts.ts';
import { Note } from './Note.tsx';

/**
 * `satisfies` asks for an icon for each mark, so a new mark without one fails the type check.
 */
const ICONS = {
  upgrading: 'ring',
  dormant: 'info',
  helper_offline: 'info',
  upgraded: 'warnline',
  shutdown: 'warnline',
} as const satisfies Record<RunEnvMark, string>;

/** Notes whose message was sent again. */
const resent = createPageMemory<true>();

/** What became of the computer on which the task runs. */
export function RunEnvNote({ row }: RowProps<'status'>) {
  const t = useT();
  const { sessionId = '' } = use(UserContext);
  const { resend } = use(NotesContext);
  // The session is part of the key, so equal row keys in two sessions don't share a mark.
  const ownKey = memoryKey(sessionId, row.key);
  const isResent = useRemembered(resent, ownKey);
  const pauseText = usePauseText(sessionId, row.key);

  const ownText = row.msg ? t(row.msg) : row.text;
  return (
    <Note look="rn" icon={ICONS[row.runEnv ?? 'shutdown']}>
      <span>{pauseText ? t(pauseText) : ownText}</span>
      {row.runEnv === 'upgraded' && resend && !isResent && (
        <Button
          variant="plain"
          size="sm"
          onClick={() => {
            // Marked before the call, so the note already counts as sent again when `resend` runs.
            resent.set(ownKey, true);
            resend();
          }}
        >
          {t(texts.resend)}
        </Button>
      )}
    </Note>
  );
}

/** When this note tells of the pause that the session is in: what ends it. */
function usePauseText(sessionId: string, rowKey: string): TextPair | undefined {
  const { sessions, rows } = useAppServices().stores;
  const text = useStore(sessions, (state) => {
    // Its project has no folder on this computer yet.
    if (selectLocalExecHint(sessionId)(state) === 'need_folder') return texts.needFolderPause;
    // Reached only if no folder is needed: that reason wins over being offline.
    const session = selectSession(sessionId)(state);
    if (!session || !isPausedOffline(session)) return undefined;
    return isOfflineUntilMessage(session) ? OFFLINE_UNTIL_MESSAGE : texts.autoResumePause;
  });

  const place = useStore(sessions, (state) => selectSession(sessionId)(state)?.disconnected_on);

  // The rows of a session at work change all the time.
  const ownText = useSyncExternalStore(text ? rows.subscribe : neverChanges, () => {
    // Without a pause the rows don't matter, and the hook listens to `neverChanges` instead of the
    // store.
    if (!text) return undefined;
    // Of two `helper_offline` rows only the later one tells of the present pause. The earlier
    // keeps its own text.
    const pause = selectRows(sessionId)(rows.getState()).findLast(
      (row) => row.kind === 'status' && row.runEnv === 'helper_offline',
    );
    // Hands back the same `text` object, because React compares snapshots by identity and would
    // keep drawing if each were new.
    return pause?.key === rowKey ? text : undefined;
  });
  // A known place replaces whichever reason was found, but only on the note that holds the pause.
  return ownText && place ? disconnectedText(place) : ownText;
}

/**
 * Kept outside the component, since a new function at each drawing would make React subscribe
 * again.
 */
const neverChanges = () => () => {};
