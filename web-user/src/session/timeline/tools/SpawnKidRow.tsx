import type { Session } from '@qd/contracts/session.ts';
import { isApiErrorCode } from '@qd/core/api/errors.ts';
import {
  sessionStatusChip,
  type SpawnToolView,
  type StatusTone,
} from '@qd/core/domain/subagents/spawn.ts';
import { selectSession } from '@qd/core/stores/sessions.ts';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { readSession } from '#app/sessions/readSession.ts';
import { useAsyncData } from '#app/useAsyncData.ts';
import { useStore } from '#app/useStore.ts';
import { useT } from '#kit/text/useT.ts';
import { classNames, Icon, type IconName } from '#kit/ui/index.ts';
import { Ring } from '../Ring.tsx';
import { timelineTexts as texts } from '../timelineTexts.ts';

const TONE_ICONS: Readonly<Record<Exclude<StatusTone, 'run'>, IconName>> = {
  wait: 'hand',
  bad: 'warnline',
  stop: 'stopc',
  ok: 'okcircle',
};

export interface SpawnKidRowProps {
  kid: SpawnToolView;
  /** The agent is still about to start it. */
  starting?: boolean;
}

/** One sub-session: how it stands now. A click opens it. */
export function SpawnKidRow({ kid, starting }: SpawnKidRowProps) {
  const t = useT();
  const title = kid.titleMsg ? t(kid.titleMsg) : kid.title;
  if (kid.sessionId === undefined) return <AbsentKid label={title} starting={starting} />;
  return <StartedKid key={kid.sessionId} sessionId={kid.sessionId} title={title} />;
}

/** The session is gone, was never started, or isn't there yet. */
function AbsentKid({ label, starting }: { label: string; starting?: boolean }) {
  return (
    <div className="cap-sk na">
      <span className="si">{starting ? <Ring /> : <Icon name="trash" />}</span>
      <span className="lb cut">{label}</span>
    </div>
  );
}

interface StartedKidProps {
  sessionId: string;
  /** As the agent called it. */
  title: string;
}

function StartedKid({ sessionId, title: givenTitle }: StartedKidProps) {
  const t = useT();
  const { bus } = useAppServices();
  const { session, loading, isDeleted } = useSession(sessionId);
  if (isDeleted) return <AbsentKid label={t(texts.kidDeleted)} />;

  const title = session?.title || givenTitle;
  // Without a status the session couldn't be asked for; it may well be there.
  const chip = sessionStatusChip(session);
  const status = chip && t(chip.msg);
  const tone = chip?.tone;

  return (
    <button
      type="button"
      className="cap-sk"
      aria-label={status === undefined ? title : t(texts.kidAria, { title, status })}
      onClick={() => {
        // Where no page can show a session, there is nothing to tell.
        bus.call('session.focus', { sessionId }).catch(() => undefined);
      }}
    >
      <span className={classNames('si', tone)}>
        {loading || tone === 'run' ? <Ring /> : <Icon name={tone ? TONE_ICONS[tone] : 'chat'} />}
      </span>
      <span className="lb cut" title={title}>
        {title}
      </span>
      {status !== undefined && <small className={tone}>{status}</small>}
      <Icon name="chev-right" size={13} />
    </button>
  );
}

interface SessionState {
  session: Session | undefined;
  loading: boolean;
  isDeleted: boolean;
}

/** A session's record, which is asked for when the app doesn't know it. */
function useSession(sessionId: string): SessionState {
  const app = useAppServices();
  const session = useStore(app.stores.sessions, selectSession(sessionId));
  const isUnknown = session === undefined;
  const { error, loading } = useAsyncData(
    async () => (isUnknown ? readSession(app, sessionId) : undefined),
    [sessionId, isUnknown],
  );
  return {
    session,
    loading: !session && loading,
    isDeleted: session ? session.state === 'deleted' : isApiErrorCode(error, 'NOT_FOUND'),
  };
}
