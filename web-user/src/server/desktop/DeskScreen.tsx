import { selectDesktopHelp } from '@qd/core/stores/approvals.ts';
import { useEffect, useState, type ReactNode } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useStore } from '#app/useStore.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import {
  Button,
  classNames,
  Icon,
  IconButton,
  Spinner,
  Status,
  useWideLayout,
  type IconName,
} from '#kit/ui/index.ts';
import { serverTexts as texts } from '../serverTexts.ts';
import { DeskFrameGate, useDesktopServer, type Desk } from '../desktop-connection/index.ts';
import './desktop.css';
import { isComingUp, isLive } from './deskStates.ts';

export interface DeskScreenProps {
  desk: Desk;
  /** Leads to a cloud server where there is none. */
  onSubscribe: () => void;
  /** A double press on the picture asks for the full view. */
  onExpand?: () => void;
  /** The chat beside which the desktop stands. */
  sessionId?: string;
}

/** The desktop, or what stands in its way. */
export function DeskScreen({ desk, onSubscribe, onExpand, sessionId }: DeskScreenProps) {
  const t = useT();
  const { phase, link, starting, failed, timedOut } = desk;

  switch (phase) {
    case 'none':
      return <NoServer onSubscribe={onSubscribe} />;
    case 'unsupported':
      return (
        <Placeholder icon="computer" title={t(texts.unsupported)}>
          {t(texts.unsupportedLine)}
        </Placeholder>
      );
    case 'error':
      return (
        <Placeholder
          isAlert
          icon="warn"
          title={desk.error ?? ''}
          action={
            <Button variant="plain" size="sm" disabled={failed} onClick={() => desk.connect()}>
              {t(timedOut ? commonWords.retry : commonWords.reconnect)}
            </Button>
          }
        >
          {timedOut && t(texts.timedOutLine)}
        </Placeholder>
      );
    case 'on':
      if (link && !starting)
        return <LiveDesktop desk={desk} onExpand={onExpand} sessionId={sessionId} />;
      return <Waiting desk={desk} />;
    case 'idle':
    case 'connecting':
      return <Waiting desk={desk} />;
  }
}

function NoServer({ onSubscribe }: Pick<DeskScreenProps, 'onSubscribe'>) {
  const t = useT();
  const { hasEnv, envLabel } = useDesktopServer();
  if (hasEnv) {
    return (
      <Placeholder icon="cloud" title={t(texts.serverUnavailable)}>
        {t(texts.serverUnavailableLine, { state: envLabel ?? t(texts.unknown) })}
      </Placeholder>
    );
  }
  return (
    <Placeholder
      icon="cloud"
      title={t(texts.noServer)}
      action={
        <Button variant="primary" onClick={onSubscribe}>
          {t(texts.getServer)}
        </Button>
      }
    >
      {t(texts.noServerLine)}
    </Placeholder>
  );
}

function Waiting({ desk }: { desk: Desk }) {
  const t = useT();
  if (isComingUp(desk)) {
    return <Placeholder title={t(texts.gettingReady)}>{t(texts.justStarted)}</Placeholder>;
  }
  return (
    <Placeholder>{t(desk.starting ? texts.startingSoon : texts.connectingToServer)}</Placeholder>
  );
}

interface PlaceholderProps {
  /** Without one, something is under way. */
  icon?: IconName;
  title?: string;
  children?: ReactNode;
  action?: ReactNode;
  isAlert?: boolean;
}

function Placeholder({ icon, title, children, action, isAlert }: PlaceholderProps) {
  return (
    <Status as="div" isAlert={isAlert} className="dk-empty empty">
      {icon ? <Icon name={icon} size={22} /> : <Spinner />}
      {title && <b>{title}</b>}
      {children && <span>{children}</span>}
      {action}
    </Status>
  );
}

function LiveDesktop({ desk, onExpand, sessionId }: Omit<DeskScreenProps, 'onSubscribe'>) {
  const t = useT();
  const { ctl, conn, notice, noticeMsg, otherControl, status } = desk;
  const isTaken = noticeMsg === texts.takenElsewhere || noticeMsg === texts.takenElsewhereSwitch;
  const isWatching = otherControl && !ctl;
  const isWide = useWideLayout();
  return (
    <div className="dk-live">
      {isWatching && (
        <Status className="dk-info">
          <Icon name="info" size={14} />
          <span>{t(texts.takenElsewhereSwitch)}</span>
        </Status>
      )}
      <div className="dk-stage">
        <div className="dk-picture">
          <DeskFrameGate desk={desk} />
          {onExpand && !ctl && conn === 'ok' && (
            <div className="dk-expand" title={t(texts.doubleClick)} onDoubleClick={onExpand} />
          )}
          <div className="dk-over">
            {notice && (
              <Status className="dk-pill">
                {isTaken && <Icon name="info" size={14} />}
                <span>{notice}</span>
              </Status>
            )}
            {ctl && Boolean(status?.running_tasks) && <ConflictHint key={ctl.at} since={ctl.at} />}
          </div>
          {conn !== 'ok' && (
            <ReconnectOverlay phase={conn} hint={desk.failedHint} onRetry={desk.retry} />
          )}
          <DeskBadge desk={desk} sessionId={sessionId} />
        </div>
        {!isWide && !ctl && isLive(desk) && (
          <small className="dk-note">{t(texts.viewOnlyOnPhones)}</small>
        )}
      </div>
    </div>
  );
}

const HINT_MS = 8_000;
/** The control for which the hint has been shown, in whichever view of the desktop. */
let hintedSince: number | undefined;

/** Once for each time that the user takes control. */
function ConflictHint({ since }: { since: number }) {
  const t = useT();
  const [isOpen, setIsOpen] = useState(() => hintedSince !== since);
  useEffect(() => {
    hintedSince = since;
    const timer = setTimeout(() => setIsOpen(false), HINT_MS);
    return () => clearTimeout(timer);
  }, [since]);
  if (!isOpen) return null;
  return (
    <Status as="div" className="dk-pill">
      <Icon name="info" size={14} />
      <span>{t(texts.conflictHint)}</span>
      <IconButton
        label={t(texts.dismissNotice)}
        icon="close"
        size="sm"
        onClick={() => setIsOpen(false)}
      />
    </Status>
  );
}

interface ReconnectOverlayProps {
  phase: Exclude<Desk['conn'], 'ok'>;
  /** Why it didn't connect, where that is likely known. */
  hint: string | undefined;
  onRetry: () => void;
}

/** Lies over the last picture while there is no newer one. */
function ReconnectOverlay({ phase, hint, onRetry }: ReconnectOverlayProps) {
  const t = useT();
  if (phase === 'reconnecting') {
    return (
      <Status as="div" className="dk-cover">
        <Spinner />
        <span>{t(texts.reconnectingNow)}</span>
      </Status>
    );
  }
  return (
    <Status as="div" className="dk-cover">
      <Icon name="warn" size={22} />
      <span>{hint ?? t(phase === 'limited' ? texts.limitReached : texts.unreachable)}</span>
      <Button onClick={onRetry}>{t(texts.tryAgain)}</Button>
    </Status>
  );
}

/** Who is at work on the desktop. */
function DeskBadge({ desk, sessionId }: Pick<DeskScreenProps, 'desk' | 'sessionId'>) {
  const t = useT();
  const needsHelp = useNeedsDesktopHelp(sessionId);
  const text = desk.ctl
    ? texts.youHaveControl
    : needsHelp
      ? texts.waitingForYou
      : desk.status?.running_tasks
        ? texts.agentIsWorking
        : undefined;
  return (
    text && (
      <span className={classNames('dk-badge', needsHelp && !desk.ctl && 'wait')}>{t(text)}</span>
    )
  );
}

/** The agent of a chat waits for the user at the cloud server. */
function useNeedsDesktopHelp(sessionId = ''): boolean {
  const { approvals } = useAppServices().stores;
  return useStore(approvals, selectDesktopHelp(sessionId)) !== undefined;
}
