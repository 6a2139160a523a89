/*
 * Draws what stands in a preview tab while its page isn't shown. The view picks the screen, except
 * that a pending restart also holds the down screen while the tab loads. Each choice ends in
 * StatusScreen, which announces its title and, without an icon, shows moving pixels and a
 * shimmering heading as a sign of work. The buttons only call back to the tab, so nothing here
 * changes the view itself.
 */
import type { ReactNode } from 'react';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, Icon, Pixels, Shimmer, useAnnouncement, type IconName } from '#kit/ui/index.ts';
import { previewTexts, type PreviewView } from '../model/index.ts';
import { previewStatusTexts } from './previewStatusTexts.ts';
import type { RestartOffer } from './useRestartOffer.ts';

export interface PreviewStatusScreenProps extends PreviewDownScreenProps {
  view: PreviewView;
  /** Why no development server can be shown. */
  unavailable?: string;
  /**
   * The tab has no address yet. This outranks `unavailable`: a new tab gets the general hint even
   * when servers can't be shown.
   */
  isBlank?: boolean;
  /** Nothing has answered yet, and the frame has opened again by itself. */
  isPreparing?: boolean;
}

export interface PreviewDownScreenProps {
  /** The address as it is shown. */
  addr: string;
  restart?: RestartOffer;
  onRetry: () => void;
  /** Opens the address in the browser. */
  onExt: () => void;
}

/** What covers a preview tab while it doesn't show its page. */
export function PreviewStatusScreen(props: PreviewStatusScreenProps) {
  const { view, addr, restart, unavailable, isBlank = false, isPreparing = false } = props;
  const t = useT();
  // The restart offer reloads the tab, which can bring the view back to 'load'. Without the second
  // condition the "Restarting" text would then give way to the opening screen, though the restart
  // is still pending.
  if (view === 'down' || (view === 'load' && restart?.kind === 'pending')) {
    return <PreviewDownScreen {...props} />;
  }

  switch (view) {
    case 'load':
      return isPreparing ? (
        <StatusScreen icon="globe" title={t(previewTexts.preparing)}>
          <p>{t(previewTexts.autoOpen)}</p>
          <div>
            <Button onClick={props.onRetry}>{t(previewTexts.retryNow)}</Button>
          </div>
        </StatusScreen>
      ) : (
        <StatusScreen title={t(previewTexts.opening, { addr })} />
      );
    // Splitting with a limit of 1 keeps what comes before the first slash: 'a.example/x/y' gives
    // ['a.example'], an array of one string that React draws as plain text.
    case 'block':
      return (
        <StatusScreen icon="forbid" title={t(previewTexts.blocked)}>
          <p>{addr.split('/', 1)}</p>
          <div>
            <OpenInBrowser {...props} isMain />
          </div>
        </StatusScreen>
      );
    case 'auth':
      return (
        <StatusScreen icon="forbid" title={t(previewTexts.noFrame)}>
          <p>{t(previewTexts.openNewTab)}</p>
          <div>
            <OpenInBrowser {...props} isMain />
          </div>
        </StatusScreen>
      );
    // Here belongs 'empty'. With an address, the reason in `unavailable` is shown if there is one,
    // and the general hint otherwise.
    default:
      return (
        <StatusScreen icon="globe" title={t(isBlank ? previewTexts.newTab : previewTexts.nothing)}>
          <p>{(!isBlank && unavailable) || t(previewTexts.emptyHint)}</p>
        </StatusScreen>
      );
  }
}

/** The development server doesn't answer, or is being started again. */
function PreviewDownScreen(props: PreviewDownScreenProps) {
  const { addr, restart, onRetry } = props;
  const t = useT();
  // Decides title, hint and icon together. Passing no icon is what makes StatusScreen show work
  // going on. The main button stays a plain retry while the restart is pending, because only the
  // kind 'restart' carries a `run`.
  const isPending = restart?.kind === 'pending';
  const title = isPending ? previewStatusTexts.restarting : previewStatusTexts.cantConnect;
  const hint = isPending ? previewStatusTexts.restartingHint : previewStatusTexts.serverDown;
  return (
    <StatusScreen icon={isPending ? undefined : 'wifi-error'} title={t(title, { addr })}>
      <p>{t(hint)}</p>
      {restart?.kind === 'no' && <p>{t(previewStatusTexts.noRestart, { why: restart.why })}</p>}
      <div>
        {/* One element for both, so that whoever presses "Restart" keeps the focus. */}
        <Button
          data-tip={restart?.kind === 'restart' ? t(previewStatusTexts.restartTip) : undefined}
          onClick={restart?.kind === 'restart' ? restart.run : onRetry}
        >
          {t(restart?.kind === 'restart' ? previewStatusTexts.restart : commonWords.retry)}
        </Button>
        <OpenInBrowser {...props} />
      </div>
    </StatusScreen>
  );
}

interface StatusScreenProps {
  /** Without one, pixels show that work is going on. */
  icon?: IconName;
  /**
   * Heading and announcement at once, so it has to make sense without the hint in `children`.
   */
  title: string;
  children?: ReactNode;
}

function StatusScreen({ icon, title, children }: StatusScreenProps) {
  useAnnouncement(title);
  return (
    <div className="pv-st">
      {icon ? <Icon name={icon} size={22} /> : <Pixels />}
      <h3 className={icon ? undefined : 'qd-shim'}>{icon ? title : <Shimmer text={title} />}</h3>
      {children}
    </div>
  );
}

/**
 * `isMain` marks the screens where the browser is the only way on. On the down screen the button
 * is secondary, next to retry or restart.
 */
function OpenInBrowser({ onExt, isMain }: { onExt: () => void; isMain?: boolean }) {
  const t = useT();
  return (
    <Button variant={isMain ? 'primary' : 'secondary'} onClick={onExt}>
      <Icon name="external" size={14} />
      {t(commonWords.openInBrowser)}
    </Button>
  );
}
